import { branchCondition } from '@shared/export/branches';
import { BLOCK_STYLES } from '@shared/export/callouts';
import { htmlToText, richFromTyped, sanitizeHtml } from '@shared/export/richtext';
import type { Branch, Callout, SharedStepLink } from '@shared/records';
import { linkedStep, renumberLinks } from '@shared/stepLinks';
import { Pencil, Repeat, Trash2, Unlink } from 'lucide-react';
import { useEffect } from 'react';
import { StepImage } from '@/components/stepImage/StepImage';
import { tooltip } from '@/components/ui/tooltip';
import { attempt } from '@/lib/actions';
import { goTo, routes } from '@/lib/routes';
import { useSharedSets } from '@/stores/shared';
import { editorActions } from '../commands';
import { stepById, useEditor } from '../store';
import { CardFrame, CardNumber, indent } from './CardFrame';
import { cardLabel } from './cardLabel';
import { nameIn } from './nameIn';
import { SmallButton } from './SmallButton';
import type { StepCardProps } from './StepCard';
import './linkedStepCard.css';

interface LinkedStepCardProps extends StepCardProps {
  link: SharedStepLink;
}

/** A copy of a reusable step, as exports show it. */
export function LinkedStepCard({ step, item, stepLinks, link }: LinkedStepCardProps) {
  const { title, description, settings, imagePath } = step;
  const label = cardLabel(item);
  const choices = settings.branches.filter((branch) => branch.label.trim());
  const isFirst = useEditor(({ flat }) => {
    const before = flat[flat.findIndex((other) => other.id === step.id) - 1];
    return stepById(before?.id)?.settings.sharedFrom?.insertId !== link.insertId;
  });
  const addressHere = (href: string) => {
    const target = linkedStep(href);
    if (target === null) return href;
    const isThere = stepLinks.some(({ id }) => id === target);
    return isThere ? `#${routes.guide(step.guideId, { step: target })}` : null;
  };
  return (
    <div className="linked-step">
      {isFirst && <SetBand link={link} depth={item.depth} />}
      <CardFrame item={item} data-linked={link.insertId} className="linked-card">
        <header className="step-card-header">
          <CardNumber item={item} />
          <textarea
            readOnly
            rows={1}
            aria-label={`${label} title`}
            className="wrapped-line step-card-title linked-card-title"
            value={title}
            {...tooltip('Edit reusable steps in their own editor')}
          />
        </header>
        <div className={settings.contentBlock ? 'linked-card-parts' : 'step-card-body linked-card-parts'}>
          {settings.textBlocks.map((callout) => (
            <LinkedCallout key={callout.id} callout={callout} />
          ))}
          {description && (
            <div
              className="vl-prose"
              dir="auto"
              dangerouslySetInnerHTML={{
                __html: sanitizeHtml(renumberLinks(description, nameIn(stepLinks)), addressHere),
              }}
            />
          )}
          {imagePath && <StepImage step={step} alt={`${label} screenshot`} className="step-picture" />}
          {choices.length > 0 && <LinkedChoices branches={choices} />}
        </div>
      </CardFrame>
    </div>
  );
}

/** Stands above the first of the steps that came in together, and acts on all of them. */
function SetBand({ link: { guideId, insertId }, depth }: { link: SharedStepLink; depth: number }) {
  const { sets, loaded, load } = useSharedSets();
  useEffect(() => {
    if (!loaded) void attempt(load);
  }, [loaded, load]);
  const set = sets.find(({ id }) => id === guideId);
  const name = set?.title || 'Reusable steps';
  return (
    <section aria-label={`Reusable steps: ${name}`} className="set-band" style={indent(depth)}>
      <Repeat aria-hidden="true" />
      <span>
        <strong>{name}</strong> · reusable steps, updated everywhere they’re used
      </span>
      {/* Another computer may have the set that is missing here. */}
      {(set || !loaded) && (
        <SmallButton icon={<Pencil />} text="Edit" onClick={() => goTo(routes.guide(guideId))} />
      )}
      <SmallButton
        icon={<Unlink />}
        text="Unlink"
        tip="Keep these steps here as ordinary steps"
        onClick={() => editorActions.unlinkShared(insertId)}
      />
      <SmallButton icon={<Trash2 />} text="Remove" onClick={() => editorActions.removeShared(insertId)} />
    </section>
  );
}

function LinkedCallout({ callout: { type, title, description } }: { callout: Callout }) {
  const { label, bg, border, text, darkBg, darkText } = BLOCK_STYLES[type];
  const heading = title || label;
  return (
    <div
      className="linked-callout"
      style={{
        borderColor: border,
        background: `light-dark(${bg}, ${darkBg})`,
        color: `light-dark(${text}, ${darkText})`,
      }}
    >
      {heading && <strong>{heading}</strong>}
      <p>{htmlToText(richFromTyped(description))}</p>
    </div>
  );
}

/** As exports word them; a choice without a condition is not exported either. */
function LinkedChoices({ branches }: { branches: readonly Branch[] }) {
  const steps = useEditor((state) => state.steps);
  const titleOf = (id: string) => steps.find((step) => step.id === id)?.title || 'a step';
  return (
    <ul aria-label="Choices" className="linked-choices">
      {branches.map(({ id, label, target }) => (
        <li key={id}>
          {branchCondition(label)}, {target === 'end' ? 'you’re done' : `go to “${titleOf(target)}”`}.
        </li>
      ))}
    </ul>
  );
}
