import type { RunningApp } from './startApp';

/** Makes a guide of these screenshots, opens its export dialog and answers the guide's id. */
export async function openExport({ page }: RunningApp, screens: Buffer[]): Promise<string> {
  const id = await page.evaluate(async () => (await api.guides.create({ title: 'Customers' })).id);
  for (const screen of screens)
    await page.evaluate(
      async ([id, picture]) => {
        const bytes = Uint8Array.from(atob(picture), (sign) => sign.charCodeAt(0));
        const [step] = await api.steps.addImages(id, [bytes], null);
        await api.steps.update(step!.id, {
          title: 'Open the customer',
          description: '<p>Look at the list.</p>',
        });
      },
      [id, screen.toString('base64')] as const,
    );
  await page.evaluate((id) => {
    location.hash = `/guide/${id}`;
  }, id);
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('img', { name: 'Page 1 of ' }).locator('canvas').waitFor();
  return id;
}
