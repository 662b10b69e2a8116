import { readdirSync, readFileSync } from 'node:fs';
import { isBuiltin } from 'node:module';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { alias } from '../vite.config';

const sources = fileURLToPath(new URL('../src', import.meta.url));

/** What each folder may import beside itself: other folders, or single files of theirs. */
const allowed: Record<string, string[]> = {
  shared: [],
  platform: ['shared/rects', 'shared/sensitive', 'shared/turns'],
  main: ['shared', 'platform'],
  preload: ['shared'],
  renderer: ['shared'],
};

/** These folders run in a page, where Node's modules do not exist. */
const withoutNode = ['shared', 'preload', 'renderer', 'platform/page'];

/** Fixtures stand beside the code they serve, named like testLibrary.ts. */
const FIXTURE = /(^|\/)test[A-Z][^/]*$/;

/** The imported file or folder as seen from src; null for packages. */
function resolve(file: string, specifier: string): string | null {
  if (specifier.startsWith('.')) return relative(sources, join(dirname(file), specifier));
  const [name, path] = Object.entries(alias).find(
    ([each]) => specifier === each || specifier.startsWith(`${each}/`),
  ) ?? [null, ''];
  return name && relative(sources, path + specifier.slice(name.length));
}

test('folders import only what they may', () => {
  // Tests may use the real thing that stands behind what they test.
  const files = readdirSync(sources, { recursive: true, encoding: 'utf8' }).filter((path) =>
    /(?<!\.test)\.tsx?$/.test(path),
  );
  const forbidden = files.flatMap((path) => {
    const file = join(sources, path);
    const [folder = ''] = path.split('/');
    const specifiers = readFileSync(file, 'utf8').matchAll(/(?:\bfrom|\bimport)\s*\(?\s*'([^']+)'/g);
    return [...specifiers].flatMap(([, specifier = '']) => {
      const target = resolve(file, specifier);
      const needsNode = isBuiltin(specifier) && withoutNode.some((each) => path.startsWith(`${each}/`));
      const usesFixture = target !== null && FIXTURE.test(target) && !FIXTURE.test(path);
      if (needsNode || usesFixture) return [`${path} imports ${specifier}`];
      const [other = ''] = target?.split('/') ?? [];
      if (!target || other === folder) return [];
      const inside = other === 'platform' && target !== 'platform/index.ts';
      return inside || !allowed[folder]?.some((one) => one === other || one === target)
        ? [`${path} imports ${specifier}`]
        : [];
    });
  });
  expect(forbidden).toEqual([]);
});

test('no files of the capture module import each other in a circle', () => {
  const folder = 'platform/capture';
  const importsOf = new Map(
    readdirSync(join(sources, folder), { recursive: true, encoding: 'utf8' })
      .filter((path) => path.endsWith('.ts') && !path.endsWith('.test.ts'))
      .map((path) => {
        const file = join(sources, folder, path);
        const specifiers = readFileSync(file, 'utf8').matchAll(/\bfrom '(\.[^']+)'/g);
        return [
          join(folder, path),
          [...specifiers].map(([, one = '']) => `${resolve(file, one)}.ts`),
        ] as const;
      }),
  );
  // What imports nothing that is left can be in no circle.
  for (let size = -1; size !== importsOf.size; ) {
    size = importsOf.size;
    for (const [path, imported] of importsOf)
      if (!imported.some((one) => importsOf.has(one))) importsOf.delete(path);
  }
  expect([...importsOf.keys()]).toEqual([]);
});
