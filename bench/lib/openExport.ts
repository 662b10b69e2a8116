import type { RunningApp } from './startApp';

/** Makes a guide of these screenshots, opens its export dialog and answers the guide's id. */
export async function openExport({ page }: RunningApp, screens: Buffer[]): Promise<string> {
  const id = await page.evaluate(
    async (screens) => {
      const { id } = await api.guides.create({ title: 'Customers' });
      const pictures = screens.map((screen) => Uint8Array.from(atob(screen), (sign) => sign.charCodeAt(0)));
      for (const step of await api.steps.addImages(id, pictures, null))
        await api.steps.update(step.id, {
          title: 'Open the customer',
          description: '<p>Look at the list.</p>',
        });
      location.hash = `/guide/${id}`;
      return id;
    },
    screens.map((screen) => screen.toString('base64')),
  );
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('img', { name: 'Page 1 of ' }).locator('canvas').waitFor();
  return id;
}
