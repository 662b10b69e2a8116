import { noApproval } from '@shared/approval';
import { defaultGuideSettings } from '@shared/defaults';
import { defaultExportOptions, type ExportFormat } from '@shared/export/options';
import { emptySop } from '@shared/export/sop';
import type { DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES } from '@shared/export/template/builtInTemplates';
import { testGuide, testStep } from '@shared/export/testGuide';
import type { Guide, Step } from '@shared/records';
import { defaultSettings } from '@shared/settings';
import { beforeEach, expect, test, vi } from 'vitest';
import { describeMissing } from './describeMissing';
import { buildExport, type ExportBuildOptions } from './pipeline';

let guide: Guide | null;
let steps: Step[];
const queuedScans = vi.fn(async () => 0);

beforeEach(() => {
  guide = testGuide({ title: 'Setup for [[Client]]' });
  steps = ['One', 'Two', 'Three'].map((title, orderIndex) => testStep({ id: title, title, orderIndex }));
  vi.stubGlobal('api', {
    guides: { get: async () => guide },
    steps: { list: async () => steps, queuedScans },
    designs: { list: async () => [] },
  });
});

const settings = { ...defaultSettings, placeholders: [{ key: 'Client', value: 'Ada & Co' }] };

function build(format: ExportFormat, more: Partial<ExportBuildOptions> = {}) {
  return buildExport('guide', { options: { ...defaultExportOptions, format }, settings, ...more });
}

test('placeholders in the title are filled wherever a design shows it', async () => {
  const { files, pdf, title } = await build('pdf');
  const cover = files.find(({ path }) => path === pdf?.cover);
  expect(title).toBe('Setup for Ada & Co');
  for (const text of [cover?.data, pdf?.header]) expect(text).toContain('Setup for Ada &amp; Co');
});

test('texts and document sections name what the application knows, unless the person gave the key a value', async () => {
  const text = 'Form [[Doc_Number]]-F1 of [[Company]], [[Owner]]';
  const sop = { ...emptySop, docNumber: 'SOP-7', owner: 'Ada', purpose: text };
  const placeholders = [{ key: 'owner', value: 'Grace' }];
  guide = testGuide({ title: text, settings: { ...defaultGuideSettings, sop, placeholders } });
  steps = [testStep({ id: 'a', description: `<p>${text}</p>` })];
  const brand = { ...defaultSettings.brand, enabled: true, name: 'Ada & Co' };
  const options = { ...defaultExportOptions, templateId: 'builtin-sop' };
  const { doc, files, main } = await build('pdf', { options, settings: { ...settings, brand } });

  const filled = 'Form SOP-7-F1 of Ada & Co, Grace';
  expect([doc.title, doc.steps[0]?.text]).toEqual([filled, filled]);
  const page = String(files.find(({ path }) => path === main)?.data);
  expect(page).toContain(`<h2>Purpose</h2><p>${filled.replace('&', '&amp;')}</p>`);
  expect(page).not.toContain('[[');
});

test.each([
  ['Company', '', 'Ada’s'],
  ['company', '', 'Ada’s'],
  ['COMPANY', '', 'Ada’s'],
  ['Company', 'Kit', 'Kit'],
])('a header with the value of “%s” and the brand “%s” names %s', async (key, name, named) => {
  guide = testGuide({ settings: { ...defaultGuideSettings, placeholders: [{ key, value: 'Ada’s' }] } });
  const [design] = BUILT_IN_TEMPLATES as [DocumentTemplate];
  const { header } = design;
  const template = { ...design, header: { ...header, left: { ...header.left, text: 'By [[Company]].' } } };
  const brand = { ...defaultSettings.brand, enabled: true, name };
  const { pdf } = await build('pdf', { template, settings: { ...settings, brand } });
  expect(pdf?.header).toContain(`By ${named}.`);
});

test('a preview numbers its steps as the whole guide does', async () => {
  steps = [
    testStep({ id: 'skipped', skipped: true }),
    testStep({ id: 'hidden', parentId: 'skipped' }),
    ...steps.map((step) => ({
      ...step,
      orderIndex: step.orderIndex + 1,
      description: '<p>Then <a href="step:Three">step 4</a></p>',
    })),
  ];
  const { doc, files } = await build('pdf', { limit: 2 });
  expect(doc.steps.map(({ number, title }) => `${number} ${title}`)).toEqual(['1 One', '2 Two']);
  expect(doc.steps[0]?.text).toBe('Then step 3');
  expect(files.find(({ path }) => path === 'cover.html')?.data).toContain('3 steps');
});

test.each([
  ['none', undefined],
  ['review', 'DRAFT'],
] as const)('pages of a guide whose approval is “%s” are marked “%s”', async (status, mark) => {
  guide = testGuide({ settings: { ...defaultGuideSettings, approval: { ...noApproval, status } } });
  const options = { ...defaultExportOptions, templateId: 'deleted since' };
  const { pdf } = await build('pdf', { options });
  expect(pdf?.decoration?.watermark?.text).toBe(mark);
});

test.each([
  ['pdf', 'CONFIDENTIAL', 'CONFIDENTIAL'],
  ['pdf', '2024', '2024'],
  ['pdf', 'Für [[Client]]', 'Für Ada & Co'],
  ['pdf', '[[Company]]', 'DRAFT'],
  ['pdf', 'سري', 'DRAFT'],
  ['pdf', 'Εμπιστευτικό - 2024', 'DRAFT'],
  // Word can write it.
  ['docx', 'Εμπιστευτικό - 2024', 'Εμπιστευτικό - 2024'],
] as const)('an unapproved %s in a design marked “%s” is marked “%s”', async (format, text, mark) => {
  guide = testGuide({ settings: { ...defaultGuideSettings, approval: { ...noApproval, status: 'review' } } });
  const [design] = BUILT_IN_TEMPLATES as [DocumentTemplate];
  const { page } = design;
  const template = { ...design, page: { ...page, watermark: { ...page.watermark, text } } };
  const { pdf } = await build(format, { template, limit: 1 });
  expect(pdf?.decoration?.watermark?.text).toBe(mark);
});

test('steps are read only after their queued scans, and Cancel ends the wait', async () => {
  queuedScans.mockResolvedValueOnce(2).mockImplementationOnce(async () => {
    steps = [testStep({ id: 'one', title: 'Scanned' })];
    return 0;
  });
  expect((await build('json')).doc.steps).toMatchObject([{ title: 'Scanned' }]);

  queuedScans.mockResolvedValueOnce(1);
  const controller = new AbortController();
  const cancelled = build('json', { signal: controller.signal, onProgress: () => controller.abort() });
  await expect(cancelled).rejects.toThrow('Export cancelled');
});

test('a guide that is gone is not exported', async () => {
  guide = null;
  await expect(build('json')).rejects.toThrow('This guide no longer exists');
});

test('of many lost screenshots the first three are named', () => {
  const lost = ['1', '', '3', '4', '5'].map((number) => ({ number, title: number && 'x'.repeat(50) }));
  const title = `“${'x'.repeat(40)}”`;
  expect(describeMissing(lost)).toMatch(
    `5 screenshots couldn’t be found on this PC and were left out (step 1 ${title}, a text section, step 3 ${title} and 2 more).`,
  );
});
