import { type LucideIcon, MousePointerClick, Share2, ShieldCheck, Sparkles } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { KeyCap } from '@/components/ui/KeyCap';
import './welcome.css';

const CARDS: [Icon: LucideIcon, title: string, text: string][] = [
  [MousePointerClick, 'Capture by clicking', 'Every click becomes a step with a screenshot and a title.'],
  [
    ShieldCheck,
    'Privacy built in',
    'Blur anything with a click. Email addresses, card numbers and passwords are found for you.',
  ],
  [Sparkles, 'AI that helps', 'Write clear steps from screenshots, translate whole guides.'],
  [Share2, 'Share anywhere', 'PDF, Word, PowerPoint, video, web pages and live click-through demos.'],
];

interface WelcomeProps {
  onCreate: () => void;
  onSample: () => void;
  /** The sample is being made. */
  busy: boolean;
}

/** Stands in an empty library. */
export function Welcome({ onCreate, onSample, busy }: WelcomeProps) {
  return (
    <section className="welcome">
      <span className="welcome-icon">
        <MousePointerClick aria-hidden="true" size={28} />
      </span>
      <h2>Welcome to Dovra</h2>
      <p className="welcome-lead">
        Show anyone how to do anything on a computer: record it once, and Dovra turns it into a step-by-step
        guide.
      </p>
      <div className="welcome-actions">
        <Button variant="primary" onClick={onCreate}>
          Create your first guide
        </Button>
        <Button onClick={onSample} disabled={busy}>
          Explore a sample guide
        </Button>
      </div>
      <ul className="welcome-cards">
        {CARDS.map(([Icon, title, text]) => (
          <li key={title}>
            <Icon aria-hidden="true" />
            <h3>{title}</h3>
            <p>{text}</p>
          </li>
        ))}
      </ul>
      <p className="welcome-keys">
        Press <KeyCap>?</KeyCap> any time for keyboard shortcuts, or <KeyCap>Ctrl+K</KeyCap> for every
        command.
      </p>
    </section>
  );
}
