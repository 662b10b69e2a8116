import type { TitleTemplates } from './preferences';

const MAX_NAME = 120;
export const MAX_TYPED = 80;

/** One line without surplus blanks, cut to `max` characters. */
export function clean(text: string | null | undefined, max = MAX_NAME): string {
  const cut = (text ?? '').replace(/\s+/g, ' ').trim().slice(0, max);
  return cut.replace(/[\ud800-\udbff]$/, '');
}

const fill = (template: string, placeholder: string, value: string) =>
  template.replaceAll(placeholder, () => value);
const fillName = (template: string, name: string) => fill(template, '[[element-name]]', name);

const enterSuffix = (endKey: string | null | undefined) => (endKey === 'enter' ? ' and press Enter' : '');

export function stepTitle(
  templates: Pick<TitleTemplates, 'parsed' | 'unparsed'>,
  elementName: string | null | undefined,
  button: 'left' | 'right' | 'hotkey',
): string {
  const name = clean(elementName);
  if (button === 'hotkey' && !name) return '';
  const title = name ? fillName(templates.parsed, name) : templates.unparsed;
  return button === 'right' ? title.replace(/^Click(?![\p{L}\p{N}_])/u, 'Right-click') : title;
}

/** `text` is what may be shown of the typed text, null for a password. */
export function typedTitle(
  templates: Pick<TitleTemplates, 'typed' | 'typedNoField' | 'typedSecret'>,
  text: string | null,
  fieldName: string | null | undefined,
  endKey: string | null | undefined,
): string {
  const name = clean(fieldName);
  if (text === null) {
    return fillName(templates.typedSecret, name || 'the password field') + enterSuffix(endKey);
  }
  const template = name ? templates.typed : templates.typedNoField;
  return fillName(fill(template, '[[text]]', clean(text, MAX_TYPED)), name) + enterSuffix(endKey);
}

/** For typed text that was not kept. */
export function editTitle(label: string | null | undefined, endKey: string | null | undefined): string {
  return `Edit ${label ? `"${label}"` : 'the text field'}${enterSuffix(endKey)}`;
}
