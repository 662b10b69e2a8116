import type { Page } from 'playwright-core';
import type { StepInput } from '../../src/shared/library';

/** Makes a guide with these steps and answers its id. */
export const makeGuide = (page: Page, title: string, ...steps: StepInput[]): Promise<string> =>
  page.evaluate(
    async ([title, steps]) => {
      const { id } = await api.guides.create({ title });
      for (const step of steps) await api.steps.create(id, step);
      return id;
    },
    [title, steps] as const,
  );

/** Opens a guide that has steps. The guide before it stays on the page for a moment, and may look the same. */
export async function showGuide(page: Page, id: string, query = ''): Promise<void> {
  const steps = await page.evaluate((id) => api.steps.list(id), id);
  await page.evaluate((route) => location.assign(route), `#/guide/${id}${query}`);
  const cards = steps.map((step) => `[data-step-card="${step.id}"]`);
  await page.locator(cards.join()).first().waitFor();
}
