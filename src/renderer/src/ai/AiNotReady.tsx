import { Sparkles } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { goTo, routes } from '@/lib/routes';
import { useAi } from './store';
import './aiDialog.css';

export function AiNotReady({ onNavigate }: { onNavigate?: () => void }) {
  const problem = useAi((state) => state.status?.problem) ?? 'AI is off';
  const openSettings = () => {
    onNavigate?.();
    goTo(routes.settings('ai'));
  };
  return (
    <div role="note" className="ai-not-ready">
      <h3>
        <Sparkles /> Set up AI first
      </h3>
      <p>
        {problem}. Use your own key for Anthropic, OpenAI or OpenRouter, or run models locally with Ollama so
        nothing leaves your PC.
      </p>
      <Button onClick={openSettings}>Open AI settings</Button>
    </div>
  );
}
