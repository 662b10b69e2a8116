import type { CalloutMark, TextMark } from '@shared/annotations';
import {
  FONT_FAMILY,
  LINE_BREAKS,
  lineHeight,
  lineRanges,
  textBoxHeight,
  textPadding,
} from '@shared/annotations/text';
import { textDirection } from '@shared/export/direction';
import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react';
import { annotate } from '../store';
import { ACCENT } from './handles';
import { openTypingBox } from './typingBox';
import { toCanvas, type Viewport } from './viewport';

type Typed = TextMark | CalloutMark;

function backgroundOf(mark: Typed): string {
  if (mark.kind === 'callout') return mark.style.fill === 'none' ? '#ffffff' : mark.style.fill;
  return mark.textStyle.background === 'none' ? 'rgba(255,255,255,0.6)' : mark.textStyle.background;
}

function finish(mark: Typed): void {
  const { annotations, base, setEditingText, preview, previewMarks, select, cancel, end } = annotate();
  setEditingText(null);
  if (mark.text.trim()) previewMarks({ ...mark, height: textBoxHeight(mark) });
  else {
    select([]);
    if (!base?.annotations.some(({ id }) => id === mark.id)) cancel();
    else preview(annotations.filter(({ id }) => id !== mark.id));
  }
  end();
}

/** Stands in place of a text or a callout while its text is typed. */
export function TextEditor({ mark, viewport }: { mark: Typed; viewport: Viewport }) {
  const { textStyle: style } = mark;
  const { zoom } = viewport;
  const { x, y, width, height } = toCanvas(viewport, { ...mark, height: textBoxHeight(mark) });
  const outlined = mark.kind === 'text' && style.outline !== 'none';
  const place = useRef<HTMLDivElement>(null);
  const typed = useEffectEvent((text: string) => {
    const { previewMarks, saveTyping } = annotate();
    previewMarks({ ...mark, text });
    saveTyping({ ...mark, text });
  });

  useEffect(() => {
    const box = openTypingBox(place.current!, {
      text: mark.text.replace(LINE_BREAKS, '\n'),
      label: 'Annotation text',
      linesOf: (text) => lineRanges(text, mark.width, style),
      onType: (text) => typed(text),
    });
    return () => box.destroy();
  }, []);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it holds the text field
    <div
      ref={place}
      className="annotate-text"
      style={
        {
          left: x,
          top: y,
          width,
          height,
          '--text-padding': `${textPadding(style) * zoom}px`,
          fontFamily: FONT_FAMILY,
          fontSize: style.fontSize * zoom,
          fontWeight: style.bold ? 700 : 400,
          fontStyle: style.italic ? 'italic' : 'normal',
          lineHeight: `${lineHeight(style) * zoom}px`,
          textAlign: style.align,
          direction: textDirection(mark.text),
          color: style.color,
          background: backgroundOf(mark),
          boxShadow: `0 0 0 2px ${ACCENT}`,
          WebkitTextStroke: outlined
            ? `${Math.max(0.5, (style.fontSize / 14) * zoom * 0.5)}px ${style.outline}`
            : undefined,
        } as CSSProperties
      }
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Escape' || (event.key === 'Enter' && (event.ctrlKey || event.metaKey)))
          (event.target as HTMLElement).blur();
      }}
      onBlur={() => finish(mark)}
    />
  );
}
