import type { OutlineItem } from '@shared/steptree';
import type { ComponentProps, MouseEvent } from 'react';
import { useEditor } from '../store';
import { cardLabel } from './cardLabel';
import './stepCard.css';

interface CardFrameProps extends ComponentProps<'article'> {
  item: OutlineItem;
  /** Whether a press there selects the step. */
  selects?: (target: Element) => boolean;
}

/** What the cards of all steps have in common: their place, their name, and how they are selected. */
export function CardFrame({ item, selects = () => true, className = '', ...rest }: CardFrameProps) {
  const { id, depth } = item;
  const selected = useEditor((state) => state.selected.includes(id));

  const press = ({ target, currentTarget }: MouseEvent) => {
    // Dialogs that the card opened hand their events on, though they stand elsewhere.
    if (target instanceof Element && currentTarget.contains(target) && selects(target))
      useEditor.getState().select(id);
  };

  return (
    <article
      aria-label={cardLabel(item)}
      data-step-card={id}
      data-selected={selected || undefined}
      className={`step-card ${className}`}
      style={indent(depth)}
      onMouseDown={press}
      onFocus={() => useEditor.getState().workOn(id)}
      {...rest}
    />
  );
}

/** Substeps stand further in. */
export function indent(depth: number) {
  return { marginLeft: depth * 28 };
}

/** The outline number, or what stands in its place on a text section. */
export function CardNumber({ item: { number } }: { item: OutlineItem }) {
  return number ? (
    <span className="step-card-number">{number}</span>
  ) : (
    <span className="step-card-text-tag">Text</span>
  );
}
