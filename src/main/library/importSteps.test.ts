import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { TestGuide, testGuide } from '../db/testSteps';
import { GuideFiles } from './files';
import { importStepsWithFiles } from './importSteps';

function twoGuides() {
  const source = testGuide('');
  const target = new TestGuide(source.db, '');
  const files = new GuideFiles(testFolder());
  for (const [guide, text] of [
    [source, 'new'],
    [target, 'old'],
  ] as const) {
    writeFileSync(join(files.ensureDir(guide.id), '1.png'), text);
    guide.steps.create(guide.id, { title: text, imagePath: '1.png' });
  }
  return { source, target, files, steps: source.steps };
}

it('copies the pictures without touching those of the other guide', () => {
  const { source, target, files, steps } = twoGuides();
  const created = importStepsWithFiles(steps, files, source.ids(['new']), target.id, null);
  expect(created).toHaveLength(1);
  const contents = steps
    .list(target.id)
    .map((step) => readFileSync(files.pathFor(target.id, step.imagePath!), 'utf8'));
  expect(contents).toEqual(['old', 'new']);
});

it('leaves neither steps nor files behind when a file cannot be copied', () => {
  const { source, target, files, steps } = twoGuides();
  mkdirSync(join(files.dirFor(source.id), '2.png'));
  steps.create(source.id, { title: 'broken', imagePath: '2.png' });
  const ids = steps.list(source.id).map((step) => step.id);
  expect(() => importStepsWithFiles(steps, files, ids, target.id, null)).toThrow();
  expect(steps.listAll(target.id)).toHaveLength(1);
  expect(readdirSync(files.dirFor(target.id))).toEqual(['1.png']);
});
