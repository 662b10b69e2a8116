import type { NinjaSettings } from '@shared/publish/ninjaone';
import { expect, test } from 'vitest';
import { NINJA_KEYS, NinjaStandIn } from '../../../../test/support/publishing/ninjaStandIn';
import { Reply } from '../../../../test/support/standInServer';
import { started, testPublishing } from '../testPublishing';

async function connected(settings: Partial<NinjaSettings> = {}) {
  const ninja = await started(new NinjaStandIn());
  const core = testPublishing('ninjaone');
  await core.ninjaone.connect({ host: ninja.origin, auth: 'client', ...NINJA_KEYS });
  core.settings.update({ publish: { ninjaone: { format: 'article', ...settings } } });
  return { ninja, ...core, finding: () => core.settings.get().publish.ninjaone.images };
}

const PDF = {
  format: 'pdf' as const,
  images: [],
  file: { name: 'Setup.pdf', bytes: new Uint8Array([1]), mime: 'application/pdf' },
};
const ARTICLE = { images: [] };

test.each([
  ['an article as an article', ARTICLE, ARTICLE, 'Setup', 1],
  ['an article as a file', ARTICLE, PDF, 'Setup.pdf', 2],
  ['a file as an article', PDF, ARTICLE, 'Setup', 2],
  ['a file as a file', PDF, PDF, 'Setup.pdf', 2],
])('updating %s leaves one document in the first folder', async (_, first, second, name, stored) => {
  const { ninja, publish } = await connected();
  await publish({ ...first, folders: ['Sales/EU'] });
  const { updated, warning } = await publish({ ...second, folders: ['Moved'] });
  expect([updated, warning, ninja.live(), ninja.documents.size]).toEqual([
    true,
    undefined,
    [`Dovra|Sales-EU/${name}`],
    stored,
  ]);
});

test.each([
  ['deleted', (ninja: NinjaStandIn) => ninja.documents.clear()],
  ['archived', (ninja: NinjaStandIn) => Object.assign(ninja.documents.get(101)!, { isArchived: true })],
])('an article that was %s in NinjaOne is made anew', async (_, remove) => {
  const { ninja, publish } = await connected();
  await publish(ARTICLE);
  remove(ninja);
  const { updated, warning } = await publish(ARTICLE);
  expect([updated, warning, ninja.live()]).toEqual([false, undefined, ['Dovra/Setup']]);
});

test('a guide of the settings’ organization is updated after reconnecting', async () => {
  const organization = { kb: 'organization', organizationId: 7, organizationName: 'Acme' } as const;
  const { ninja, ninjaone, publish } = await connected(organization);
  const { destination } = await publish();
  await ninjaone.connect({ host: ninja.origin, auth: 'client', ...NINJA_KEYS });
  expect(await publish({ ...destination, format: 'article' })).toMatchObject({ updated: true, destination });
});

test('folder names that were clicked are taken whole, whatever signs they hold', async () => {
  const clicked = { folder: 'TCP/IP', clickedFolder: ['TCP/IP'], mirrorFolders: false };
  const { ninja, ninjaone, publish, settings } = await connected(clicked);
  const { destination } = await publish(ARTICLE);
  await publish({ ...PDF, ...destination });
  expect(ninja.live()).toEqual(['TCP/IP/Setup.pdf']);
  expect(await ninjaone.folders('global', '')).toEqual(['TCP/IP']);
  expect(await ninjaone.browse('global', 'TCP/IP')).toMatchObject([{ title: 'Setup.pdf' }]);
  settings.update({ publish: { ninjaone: { folder: 'Typed / TCP/IP' } } });
  await publish({ ...ARTICLE, mode: 'new' });
  expect(ninja.live()).toContain('Typed|TCP|IP/Setup');
});

test.each([
  ['PROCESSING', 7],
  ['SUSPICIOUS', 0],
])('a file that stays %s archives nothing', async (status, pauses) => {
  const { ninja, publish, waits } = await connected();
  await publish(PDF);
  ninja.uploadStatus = status;
  expect((await publish(PDF)).warning).toContain('has not confirmed it is ready');
  expect(ninja.live()).toHaveLength(2);
  expect(waits).toEqual(Array(pauses).fill(750));
});

test.each([
  ['unknown', true, 'unknown', 'Published as text'],
  ['kept', true, 'kept', undefined],
  ['kept', false, 'dropped', 'NinjaOne didn’t show the screenshots'],
] as const)('pictures with the finding %s and inline %s', async (images, inline, next, warning) => {
  const { ninja, publish, finding } = await connected({ images });
  ninja.inline = inline;
  const result = await publish();
  expect(result.warning?.slice(0, warning?.length)).toBe(warning);
  expect(ninja.documents.get(Number(result.id))!.content!.html!.includes('<img')).toBe(images === 'kept');
  expect(finding()).toBe(next);
});

test('nothing is written to an organization that was renamed, or over another account’s document', async () => {
  const { ninja, publish, guides, guideId } = await connected({
    kb: 'organization',
    organizationId: 7,
    organizationName: 'Acme',
  });
  expect((await publish()).destination).toMatchObject({ parentId: 'org:7', folder: 'Dovra' });
  await expect(publish({ parentId: 'global' })).rejects.toThrow('belongs to a different organization');
  ninja.organizations = [{ id: 7, name: 'Initech' }];
  await expect(publish()).rejects.toThrow('was removed, renamed');
  const ninjaone = { id: '101', url: '', at: '', title: '', connection: 'other' };
  guides.update(guideId, { settings: { published: { ninjaone } } });
  await expect(publish()).rejects.toThrow('different NinjaOne account');
  expect(ninja.received(/^(POST|PATCH) \/v2/)).toHaveLength(1);
});

async function selected() {
  const core = await connected();
  const old = core.ninja.add({ name: 'Old.docx', isNinjaArticle: false }, 'IT');
  const { token } = await core.ninjaone.selectDocument(core.guideId, 'global', 'IT', String(old.id));
  const replace = (guideId = core.guideId) =>
    core.publish({ ...PDF, guideId, mode: 'update', replaceToken: token });
  return { ...core, old, replace };
}

test('a chosen document is replaced once, and only by the guide it was chosen for', async () => {
  const { ninja, ninjaone, replace, guides } = await selected();
  expect(await ninjaone.browse('global', '')).toMatchObject([{ title: 'IT', kind: 'Folder' }]);
  await expect(replace(guides.create().id)).rejects.toThrow('selection expired');
  const [first, second] = await Promise.allSettled([replace(), replace()]);
  expect([first.status, second.status, ninja.live()]).toEqual(['fulfilled', 'rejected', ['IT/Setup.pdf']]);
  await expect(replace()).rejects.toThrow('selection expired');
});

test('a chosen document that somebody changes is kept', async () => {
  const { ninja, old, replace } = await selected();
  old.updateTime = 1;
  await expect(replace()).rejects.toThrow('The selected document changed');
  old.updateTime = undefined;
  ninja.fault('POST */upload', () => Object.assign(old, { updateTime: 2 }));
  expect((await replace()).warning).toContain('Both copies were kept');
  expect(ninja.live()).toEqual(['IT/Old.docx', 'IT/Setup.pdf']);
});

test('the picture check records its finding and removes its article', async () => {
  const { ninja, ninjaone, finding } = await connected();
  expect([await ninjaone.check(), finding()]).toEqual(['kept', 'kept']);
  ninja.fault('POST /v2/attachments/*', new Reply(415));
  expect([await ninjaone.check(), finding()]).toEqual(['dropped', 'dropped']);
  expect(ninja.documents.size).toBe(0);
});

test('the report describes both articles without any signature', async () => {
  const { ninja, ninjaone } = await connected();
  const signed = `https://files.test/a.png?signature=${'private'.repeat(90)}`;
  const html =
    `<a href="/files/1?token=private">a</a><img src="${signed}"><video poster='${signed}'></video>` +
    `<iframe src=${signed}></iframe><p style="background: url('${signed}')">${signed}</p>`;
  ninja.add({ name: 'Picture test', content: { html } });
  const report = await ninjaone.diagnose({ articleName: 'Picture test', keep: false });
  expect(report).toContain('\n  <img src="https://files.test/a.png?…">\n');
  expect(report).toMatch(/From Dovra: article \d+.*inline true/s);
  expect(report).toContain('- id ?, status SUCCESS');
  expect(report).toContain('(picture → https://files.test/p.png?…)');
  expect(report).not.toContain('private');
  expect(ninja.live()).toEqual(['/Picture test']);
});

test('a refused token is not taken for a duplicate name or a missing folder', async () => {
  const { ninja, ninjaone, publish } = await connected();
  ninja.accessTokens.clear();
  ninja
    .fault('POST */token', new Reply(400, { error: 'invalid_grant' }))
    .fault('POST */token', new Reply(404));
  await expect(publish(ARTICLE)).rejects.toThrow(/Check the client app’s grant types\.$/);
  await expect(ninjaone.folders('global', '')).rejects.toThrow('No NinjaOne sign-in service');
});
