import { parseAltAnswer, stepContext, stepWriterPrompt } from '@shared/ai/prompts';
import type { Step } from '@shared/records';
import { useEditor } from '@/editor/store';
import { useSettings } from '@/stores/settings';
import { aiScreenshot, ask, scannedSteps } from './requests';

export async function writeAltText({ id, guideId }: Step, number: string): Promise<string> {
  const { ai } = useSettings.getState().settings;
  if (!ai.sendScreenshots)
    throw new Error('Alt text needs the screenshot: turn on "Send screenshots" in Settings → AI');
  const step = (await scannedSteps(guideId)).find((other) => other.id === id);
  const image = step && (await aiScreenshot(step));
  if (!image) throw new Error('This step has no screenshot');
  const guideTitle = useEditor.getState().guide?.title ?? '';
  const context = stepContext(step, guideTitle, number, null, null, true);
  const prompt = stepWriterPrompt(context, { ...ai, titles: false, descriptions: false, alt: true });
  return parseAltAnswer(await ask({ feature: 'ai.steps', ...prompt, images: [image], maxTokens: 300 }));
}
