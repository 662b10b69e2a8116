import type { AiStatus } from '@shared/ai/types';
import { Checkbox } from '@/components/ui/Checkbox';
import type { ImportProps } from './importSession';

const LABELS = {
  clicks: 'Then improve the step titles and write an introduction with AI',
  scenes: 'Then write the steps and an introduction with AI',
  document: 'Then write step titles and descriptions with AI',
};
const REVIEW = 'You review every suggestion before it’s applied.';

function aiHint(ai: AiStatus | null, isVideo: boolean): string {
  if (!ai?.ready) return 'Set up an AI provider in Settings → AI to use this.';
  if (!isVideo || !ai.sendScreenshots) return REVIEW;
  return `Each screen is sent to ${ai.label} with sensitive information hidden first, and the screen before it, so it can describe what you did. ${REVIEW}`;
}

export function AiChoices({ state, session, ai }: ImportProps & { ai: AiStatus | null }) {
  const isVideo = session.mode !== 'document';
  const write = state.wantsAi && !!ai?.ready;
  return (
    <div className="doc-import-option">
      <Checkbox checked={write} disabled={!ai?.ready} onChange={(wantsAi) => session.set({ wantsAi })}>
        {LABELS[session.mode]}
      </Checkbox>
      <p className="doc-import-hint">{aiHint(ai, isVideo)}</p>
      {write && isVideo && (
        <div className="doc-import-option">
          <Checkbox
            checked={ai.canTranscribe && state.wantsNarration}
            disabled={!ai.canTranscribe}
            onChange={(wantsNarration) => session.set({ wantsNarration })}
          >
            Use what’s said in the video to describe each step
          </Checkbox>
          <p className="doc-import-hint">
            {ai.canTranscribe
              ? `The sound is sent to ${ai.label} to be written down. A video with no speech is skipped.`
              : 'Needs OpenAI or an OpenAI-compatible server for speech to text (Settings → AI).'}
          </p>
        </div>
      )}
    </div>
  );
}
