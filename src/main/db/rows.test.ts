import { defaultGuideSettings, defaultStepSettings } from '@shared/defaults';
import { testStep } from '@shared/export/testGuide';
import { expect, it } from 'vitest';
import { guideSettings, stepSettings, toGuide, toStep } from './rows';

it.each([['{}'], ['null'], ['[1]'], ['not JSON'], [''], [null], [5], [Buffer.from('{}')]])(
  'reads the guide settings %j as the defaults',
  (settings) => {
    expect(toGuide({ settings }).settings).toEqual(defaultGuideSettings);
  },
);

it.each([['{}'], ['null'], ['[1]'], ['not JSON'], [null], ['{"frame":0,"imageLook":[],"branches":"x"}']])(
  'reads the step settings %j as the defaults',
  (settings) => {
    expect(stepSettings(settings)).toEqual(defaultStepSettings);
  },
);

it('keeps sound guide settings and unknown ones, and replaces values of the wrong kind', () => {
  const saved = {
    fromNewerVersion: { a: 1 },
    placeholders: [{ key: 'Team', value: 'HR' }, { key: 'Team' }, null, 'x'],
    keepOffSites: true,
    focusedView: 'true',
    reusable: 1,
    templateId: 7,
    published: [1],
    review: { everyDays: { valueOf: 1, toString: 1 }, lastReviewed: 'soon' },
  };
  expect(guideSettings(saved)).toEqual({
    ...defaultGuideSettings,
    fromNewerVersion: { a: 1 },
    placeholders: [{ key: 'Team', value: 'HR' }],
    keepOffSites: true,
  });
});

it('reads tags that are texts only', () => {
  expect(toGuide({ tags: '["a",3,null,"b"]' }).tags).toEqual(['a', 'b']);
  expect(toGuide({ tags: '{"a":"b"}' }).tags).toEqual([]);
});

it('gives callouts an id, a type and a position', () => {
  const textBlocks = [
    null,
    { type: 'note' },
    { id: '', position: 'middle', title: 5, extra: 1 },
    { id: 'x', type: 'dark' },
  ];
  const callout = { type: 'info', position: 'after-description', title: '', description: '' };
  expect(stepSettings(JSON.stringify({ textBlocks })).textBlocks).toEqual([
    { ...callout, id: 'tb-0' },
    { ...callout, id: 'tb-1' },
    { ...callout, id: 'x', type: 'dark' },
  ]);
});

it('reads a step from a row of hostile values', () => {
  const bytes = Buffer.from('x');
  const row = {
    id: 's',
    guide_id: 'g',
    parent_id: bytes,
    order_index: Number.MAX_VALUE,
    title: bytes,
    description: 5,
    status: 'blocked',
    skipped: 2,
    image_path: bytes,
    crop: '[1]',
    click: 'null',
    annotations: '{}',
    settings: bytes,
    capture_meta: '"x"',
    ocr_text: bytes,
  };
  expect(toStep(row)).toEqual(testStep({ id: 's', guideId: 'g', createdAt: '', updatedAt: '' }));
});
