import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test, vi } from 'vitest';
import { CloudStandIn } from '../support/cloudService';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide } from './guides';

let service: CloudStandIn;
let desktop: Desktop;
let page: Page;

const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
const press = (name: string) => button(name).click();
const see = (text: string) => page.getByText(text).first().waitFor();
const field = (name: string) => page.getByRole('textbox', { name, exact: true });

beforeAll(async () => {
  service = await new CloudStandIn().start();
  desktop = await Desktop.start();
  page = await App.start(desktop, { env: { VANTORELLE_ACCOUNT_URL: service.origin } }).page();
  return () => service.close();
});

/** Opens a new guide. Its first step has a striped picture whose left half is blurred. */
async function openGuide(title: string): Promise<string> {
  const id = await makeGuide(
    page,
    title,
    { title: 'Open Acme' },
    { description: '<p>Ask <strong>Acme</strong></p>' },
  );
  const stripes = Buffer.from(Array.from({ length: 400 * 200 }, (_, at) => (at % 4 < 2 ? 0 : 255)));
  const picture = await sharp(stripes, { raw: { width: 400, height: 200, channels: 1 } })
    .png()
    .toBuffer();
  await page.evaluate(
    async ([id, picture]) => {
      const step = (await api.steps.list(id))[0]!.id;
      await api.steps.replaceImage(step, new Uint8Array(picture));
      const blur = { kind: 'blur', id: 'b', reason: 'manual', x: 0, y: 0, width: 200, height: 200 } as const;
      await api.steps.setImageEdits(step, { annotations: [blur], crop: null });
      location.hash = `#/guide/${id}`;
    },
    [id, [...picture]] as const,
  );
  await expect.poll(() => field('Guide title').inputValue()).toBe(title);
  return id;
}

test('an approved guide shows what a replacement changed, until its version is restored', async () => {
  await openGuide('Acme Portal');
  await page.getByLabel('Status').first().selectOption('Done');
  await button('Undo Change status (Ctrl+Z)').waitFor();
  await press('Approval: No approval');
  await press('Approve now…');
  await field('Revision').fill(' 1.0 ');
  await desktop.screenshot('approve');
  await press('Approve revision 1.0');
  await button('Approval: Approved 1.0').waitFor();

  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.keyboard.press('Control+h');
  await field('Find').fill('acme');
  await field('Replace with').fill('Globex');
  await page.getByRole('checkbox', { name: 'Replace in Acme Portal: Guide title' }).uncheck();
  await desktop.screenshot('replace');
  await press('Replace 2 times');
  await see('Replaced “acme” with “Globex” 2 times in 1 guide.');
  await press('Done');

  await see('Changed since revision 1.0 was approved.');
  await desktop.screenshot('approval-banner');
  await press('Approve changes…');
  await press('Compare with approved revision');
  await expect
    .poll(() => page.getByRole('dialog').locator('summary').allTextContents())
    .toEqual(['Open Globex: title', 'Untitled step: instructions']);
  await desktop.screenshot('approval-comparison');
  await press('Done');

  await press('Version history');
  await page.getByRole('button', { name: 'Approved: revision 1.0' }).click();
  await press('Restore');
  await page
    .getByRole('dialog', { name: 'Restore this version?' })
    .getByRole('button', { name: 'Restore' })
    .click();
  await see('Before restoring ');
  await desktop.screenshot('history');
  await press('Close');
  await button('Approval: Approved 1.0').waitFor();
  await button('Nothing to undo').waitFor();
});

test('a double click does not approve what changed under the form', async () => {
  const id = await openGuide('Changed meanwhile');
  await press('Approval: No approval');
  await press('Approve now…');
  const approve = button('Approve revision 1.0');
  await expect.poll(() => approve.isEnabled()).toBe(true);
  await page.evaluate((id) => api.guides.update(id, { description: '<p>Unseen</p>' }), id);
  const { x, y } = (await approve.boundingBox())!;
  for (const moved of [10, 16]) {
    await page.mouse.click(x + moved, y + 10);
    await page.waitForTimeout(150);
  }
  await see('The guide changed after this form was opened.');
  await button('Approval: No approval').waitFor();
  if ((await page.getByRole('dialog').count()) === 0) await press('Approval: No approval');
  await press('Approve now…');
  await approve.click();
  await button('Approval: Approved 1.0').waitFor();
});

test('whoever approves is offered the text of that revision, else the note of the request', async () => {
  const id = await openGuide('Filter');
  await page.evaluate(async (id) => {
    const { sop } = (await api.guides.get(id))!.settings;
    const revisions = [{ revision: '1.0', date: '', author: '', change: 'Other filter' }];
    await api.guides.update(id, { settings: { sop: { ...sop, revisions } } });
    await api.approval.request(id, { reviewer: '', note: 'See step 2' });
  }, id);
  await press('Review');
  const offered = () => field('What changed').inputValue();
  await expect.poll(offered).toBe('Other filter');
  await field('Revision').fill('2.0');
  expect(await offered()).toBe('See step 2');
  await field('What changed').fill('New hose');
  await field('Revision').fill('1.0');
  expect(await offered()).toBe('New hose');
  await press('Close');
});

test('the guide check leads to what is missing', async () => {
  await openGuide('Untitled');
  await press('Check this guide');
  await see('A step has no title');
  await desktop.screenshot('health');
  await press('Add a title');
  await page.locator('[aria-label="Guide title"]:focus').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('Printer\n');
  await expect.poll(() => field('Guide title').inputValue()).toBe('Printer');
  await press('Check this guide');
  await press('Write with AI');
  await page.getByRole('dialog', { name: /introduction/i }).waitFor();
  await page.keyboard.press('Escape');
});

test('the reviewer gets a copy with the blurs burned in, and the decision comes back', async () => {
  await page.evaluate((token) => api.cloud.connect(token), service.token);
  await openGuide('Payroll');
  await press('Approval: No approval');
  await press('Send for review…');
  await field('Reviewer email').fill('bo@example.com');
  await desktop.screenshot('approval-request');
  await press('Email review request');
  await see('Waiting for approval from bo@example.com.');

  const review = [...service.reviews.values()][0]!;
  expect(review.snapshot).toMatchObject({
    intro: '\n\nrevision: 1.0',
    steps: [{ title: '1. Open Acme' }, { text: 'Ask Acme', image: null }],
  });
  const jpeg = Buffer.from(review.snapshot.steps[0]!.image!.replace('data:image/jpeg;base64,', ''), 'base64');
  const contrastAt = async (left: number) => {
    const row = await sharp(jpeg)
      .extract({ left, top: 100, width: 40, height: 1 })
      .greyscale()
      .raw()
      .toBuffer();
    return Math.max(...row) - Math.min(...row);
  };
  expect(await contrastAt(80)).toBeLessThan(50);
  expect(await contrastAt(280)).toBeGreaterThan(200);

  await press('Review');
  await expect.poll(() => button('Send reminder').isDisabled()).toBe(true);
  await desktop.screenshot('approval-emailed');
  Object.assign(review, {
    status: 'approved',
    decidedBy: 'bo@example.com',
    decidedAt: new Date().toISOString(),
  });
  await press('Check review status');
  await button('Approval: Approved 1.0').waitFor();
});

test('a decision waits while another dialog is open', async () => {
  const id = await openGuide('Patience');
  await press('Approval: No approval');
  await press('Send for review…');
  await field('Reviewer email').fill('bo@example.com');
  await press('Email review request');
  await see('Waiting for approval from bo@example.com.');
  const visit = async () => {
    await page.evaluate(() => location.assign('#/'));
    await field('Guide title').waitFor({ state: 'detached' });
    await page.evaluate((id) => location.assign(`#/guide/${id}`), id);
  };
  await page.keyboard.press('Control+h');
  await field('Find').waitFor();
  const decidedAt = new Date().toISOString();
  Object.assign([...service.reviews.values()].at(-1)!, { status: 'approved', decidedBy: 'bo', decidedAt });
  await visit();
  await see('Waiting for approval from bo@example.com.');
  await page.waitForTimeout(1000);
  expect(await page.evaluate(async (id) => (await api.guides.get(id))!.settings.approval.status, id)).toBe(
    'review',
  );
  await press('Close');
  await visit();
  await button('Approval: Approved 1.0').waitFor();
});

test.each([
  ['approved', 'Edits to the steps, text or document information', []],
  ['changes-requested', 'asked for changes', ['Send for review…', 'Approve now…']],
  ['expired', 'Expired', ['Resend expired request', 'Withdraw email request']],
])(
  'the open dialog follows a review that is %s, and approves nothing itself',
  async (status, shown, offers) => {
    const id = await openGuide(`Review ${status}`);
    await press('Approval: No approval');
    await press('Send for review…');
    await field('Reviewer email').fill('bo@example.com');
    await press('Email review request');
    await press('Review');
    const decidedAt = new Date().toISOString();
    Object.assign([...service.reviews.values()].at(-1)!, { status, decidedBy: 'bo@example.com', decidedAt });
    // Refused while the dialog itself asks for the decision.
    await vi.waitFor(() => page.evaluate((id) => api.approval.refresh(id), id), 10_000);
    const dialog = page.getByRole('dialog');
    await dialog.getByText(shown, { exact: false }).first().waitFor();
    const buttons = (await dialog.getByRole('button').allTextContents()).map((text) => text.trim());
    await desktop.screenshot(`approval-${status}`);
    expect(buttons).toEqual(expect.arrayContaining([...offers, 'Done']));
    expect(buttons.filter((text) => text.startsWith('Approve revision'))).toEqual([]);
    await press('Done');
  },
);
