import { escapeHtml } from '../richtext';

interface TextLine {
  text: string;
  bullet: boolean;
}

/** The lines of a text typed into the document information; "- ", "* " and "• " begin a bullet. */
export function textLines(text: string): TextLine[] {
  return text
    .split(/\r\n?|\n/)
    .map((line) => line.trim())
    .filter((line) => line)
    .map((line) => {
      const item = /^[-*•]\s+(.*)$/.exec(line);
      return { text: item ? item[1]! : line, bullet: item !== null };
    });
}

export function textSection(text: string): string {
  return textLines(text)
    .map(({ text: line, bullet }, at, all) => {
      if (!bullet) return `<p>${escapeHtml(line)}</p>`;
      const opens = all[at - 1]?.bullet ? '' : '<ul>';
      const closes = all[at + 1]?.bullet ? '' : '</ul>';
      return `${opens}<li>${escapeHtml(line)}</li>${closes}`;
    })
    .join('');
}
