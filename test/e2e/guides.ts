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
