import type { CalloutMark, TextMark } from '@shared/annotations';
import { FONT_FAMILY, layoutText, lineHeight, textPadding } from '@shared/annotations/text';
import { annotate } from '../store';
import { ACCENT } from './handles';
import { toCanvas, type Viewport } from './viewport';

type Typed = TextMark | CalloutMark;

function heightOf(mark: Typed): number {
  const needed = layoutText(mark.text, mark.width, mark.textStyle).height;
  return mark.kind === 'callout' ? Math.max(mark.height, needed) : needed;
}

function backgroundOf(mark: Typed): string {
  if (mark.kind === 'callout') return mark.style.fill === 'none' ? '#ffffff' : mark.style.fill;
  return mark.textStyle.background === 'none' ? 'rgba(255,255,255,0.6)' : mark.textStyle.background;
}

function finish(mark: Typed): void {
  const { annotations, base, setEditingText, preview, previewMarks, select, cancel, end } = annotate();
  setEditingText(null);
  if (mark.text.trim()) previewMarks({ ...mark, height: heightOf(mark) });
  else {
    select([]);
    if (!base?.annotations.some(({ id }) => id === mark.id)) cancel();
    else preview(annotations.filter(({ id }) => id !== mark.id));
  }
  end();
}

function takeFocus(box: HTMLTextAreaElement | null): void {
  box?.focus({ preventScroll: true });
  box?.select();
}

/** Stands in place of a text or a callout while its text is typed. */
export function TextEditor({ mark, viewport }: { mark: Typed; viewport: Viewport }) {
  const { textStyle: style } = mark;
  const { zoom } = viewport;
  const { x, y, width, height } = toCanvas(viewport, { ...mark, height: heightOf(mark) });
  const outlined = mark.kind === 'text' && style.outline !== 'none';
  return (
    <textarea
      ref={takeFocus}
      className="annotate-text"
      aria-label="Annotation text"
      spellCheck
      value={mark.text}
      style={{
        left: x,
        top: y,
        width,
        height,
        padding: textPadding(style) * zoom,
        fontFamily: FONT_FAMILY,
        fontSize: style.fontSize * zoom,
        fontWeight: style.bold ? 700 : 400,
        fontStyle: style.italic ? 'italic' : 'normal',
        lineHeight: `${lineHeight(style) * zoom}px`,
        textAlign: style.align,
        color: style.color,
        background: backgroundOf(mark),
        boxShadow: `0 0 0 2px ${ACCENT}`,
        WebkitTextStroke: outlined
          ? `${Math.max(0.5, (style.fontSize / 14) * zoom * 0.5)}px ${style.outline}`
          : undefined,
      }}
      onChange={(event) => annotate().previewMarks({ ...mark, text: event.target.value })}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Escape' || (event.key === 'Enter' && (event.ctrlKey || event.metaKey)))
          event.currentTarget.blur();
      }}
      onBlur={() => finish(mark)}
    />
  );
}
