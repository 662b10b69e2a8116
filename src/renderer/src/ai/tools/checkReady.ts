import { toast } from '@/components/dialogs';
import { aiStatus } from '../store';

/** Whether the tool can run; tells the person why not. */
export async function checkReady(tool: 'rewrite' | 'dictation'): Promise<boolean> {
  const status = await aiStatus().catch(() => null);
  if (!status) return false;
  if (!status.ready) toast(`Set up AI first (Settings → AI): ${status.problem?.toLowerCase()}`, 'error');
  else if (tool === 'dictation' && !status.canTranscribe)
    toast(
      `${status.label} doesn't offer speech to text. Use OpenAI or an OpenAI-compatible server for dictation.`,
      'error',
    );
  else return true;
  return false;
}
