// Writes down what the program with this window title tells of itself, for play() in programs/testProgram.ts:
// node scripts/recordProgram.mjs "Customer" > customer.json
import { fileURLToPath } from 'node:url';
import { createServer } from 'vite';

/** Of the children of one part, and of the letters of one text. */
const MOST = 100;

const here = (path) => fileURLToPath(new URL(`../src/${path}`, import.meta.url));
const sources = await createServer({
  configFile: false,
  logLevel: 'error',
  root: here('platform'),
  resolve: { alias: { '@shared': here('shared') } },
  server: { middlewareMode: true, ws: false },
});
const load = (path) => sources.ssrLoadModule(`/${path}.ts`);
const { connectX11 } = await load('x11/connection');
const { openWindows } = await load('capture/screen/windows');
const { ask, askAll, read } = await load('capture/programs/bus');
const { isShown } = await load('capture/programs/extents');
const { hasState, ROLE } = await load('capture/programs/roles');
const { toolkitOf } = await load('capture/programs/toolkit');
const tree = await load('capture/programs/tree');

const upTo = (count) => Array.from({ length: count }, (_, at) => at);
const parts = {};

async function record(ref, listedBy) {
  if (tree.isNothing(ref) || parts[ref[1]]) return;
  const { space, tellsRelations } = await toolkitOf(ref);
  const states = await tree.statesOf(ref);
  const count = await tree.childCountOf(ref);
  const part = {
    parent: (await tree.parentOf(ref))[1],
    listedBy,
    role: await tree.roleOf(ref),
    name: await tree.nameOf(ref),
    description: await tree.descriptionOf(ref),
    bounds: await ask(ref, 'Component.GetExtents', 'u', space),
    states: upTo(64).filter((state) => hasState(states, state)),
    attributes: await tree.attributesOf(ref),
    interfaces: (await ask(ref, 'Accessible.GetInterfaces')).map((name) => name.split('.').at(-1)),
    count: count > MOST ? count : undefined,
  };
  parts[ref[1]] = part;
  if (tellsRelations(part.role)) {
    const relations = await ask(ref, 'Accessible.GetRelationSet');
    part.relations = relations.map(([kind, targets]) => [kind, targets.map(([, path]) => path)]);
  }
  if (part.role === ROLE.documentWeb) part.address = (await ask(ref, 'Document.GetAttributes')).URI;
  if (part.role !== ROLE.passwordText && part.interfaces.includes('Text')) {
    const length = await read(ref, 'Text.CharacterCount');
    const letterAt = (at) => askAll(ref, 'Text.GetCharacterExtents', 'iu', at, space);
    part.text = await ask(ref, 'Text.GetText', 'ii', 0, length);
    part.textBounds = await askAll(ref, 'Text.GetRangeExtents', 'iiu', 0, length, space);
    part.letters = await Promise.all(upTo(Math.min(length, MOST)).map(letterAt));
  }
  if ((await isShown(ref)) && !(await tree.isSheet(ref))) await recordChildren(ref, Math.min(count, MOST));
}

/** Some go while they are asked. */
async function recordChildren(ref, count) {
  for (const at of upTo(count))
    await tree
      .childOf(ref, at)
      .then((child) => record(child, ref[1]))
      .catch(() => {});
}

const title = process.argv[2] ?? '';
const window = (await openWindows(await connectX11())).find((one) => one.title.includes(title));
const [application] = window ? await tree.applicationsOf(window.pid) : [];
if (!application) throw new Error(`No program with the window "${title}" tells of itself`);
await tree.framesOf(application);
await recordChildren(application, MOST);
const toolkit = await tree.toolkitNameOf(application);
const version = await read(application, 'Application.Version').catch(() => '');
const about = { toolkit, version, window: { title: window.title, bounds: window.bounds } };
const lines = Object.entries(parts).map((part) => part.map((one) => JSON.stringify(one)).join(': '));
console.log(`${JSON.stringify(about).slice(0, -1)}, "parts": {\n${lines.join(',\n')}\n}}`);
process.exit();
