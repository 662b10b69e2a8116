import type { TitleTemplates } from '../../capture/preferences';
import { escapeRegExp } from '../../escapeRegExp';

/** Whether a capture could have made this title, so that replacing it loses nothing the person wrote. */
export function isAutoTitle(title: string, templates: TitleTemplates): boolean {
  const text = title.trim();
  if (!text || /^right-click\b/i.test(text)) return true;
  const { parsed, unparsed, typed, typedNoField, typedSecret } = templates;
  return [parsed, unparsed, typed, typedNoField, typedSecret].some((template) => {
    const pattern = template
      .split(/\[\[(?:element-name|text)\]\]/)
      .map(escapeRegExp)
      .join('.*');
    return new RegExp(`^${pattern}(?: and press Enter)?$`, 'is').test(text);
  });
}
