/** Stands in a text for each part that is a control of its own, such as a paragraph of a rich text. */
export const CHILD = '\ufffc';

/** Some programs read out a control's keys with its name: "Save Ctrl+S", "Save (Ctrl+X Ctrl+S)", "Save Ctrl + S" or "Save ⌘S". */
const SHORTCUT =
  /(?<=\S)\s+(?:\([^()]*\b(?:Ctrl|Alt|Shift|Super|Meta)\+[^()]*\)|[([<]?(?:(?:(?:Ctrl|Alt|Shift|Super|Meta)\+)+\S+|(?:(?:Ctrl|Alt|Shift|Super|Meta)-)+(?:\S|F\d\d?)[)\]>]?)(?:\s(?:\S+[+-])?\S[)\]>]?)*|\(F\d\d?\)|F1[0-2]|Ctrl \S|(?:(?:Ctrl|Alt|Shift|Super|Meta|[⌃⌥⇧⌘]) \+ )+\S+)$|(?<=\S)\s*[⌃⌥⇧⌘]+ ?\S+$/;

/** With a key held, a button can do something else: "Play (Space) / Play Once (Shift+Space)", "Split [Alt] Close". */
const OTHER_USE =
  /\s\([^()]+\) \/ .+\([^()]+\)$|(?<=\S)\s+\[(?:Alt|Ctrl|Shift)\]\s.+$|(?<=\S)\n(?:Alt|Ctrl|Shift)\b[\s\S]+$/;

/** As in "GtkMenuButton", "HistoryView", "Gjs_SidebarRow" or "gtkmm__GtkButton". */
const CLASS_NAME = /^(?:[A-Za-z]+__?)?(?:[A-Z][a-z\d]+){2,}$/;

/** Firefox reads out the triangle of a section that unfolds, and the bullet of a list item. */
const MARKER = /^[▸▾•◦▪]\s+/;

/** Chromium reads out with a tab how much memory its page takes. */
const MEMORY = / - (?:High )?memory usage - \d[\d.,]*\s?[KMGT]?B$/i;

export const shownName = (name: string) =>
  name.trim().replace(OTHER_USE, '').replace(SHORTCUT, '').replace(MEMORY, '').replace(MARKER, '');

/** An explanation, unlike "Invoice no." */
export const isSentence = (text: string) => /(?:\S+\s+){3}.*[^.]\.\s*$/s.test(text);

/**
 * Stands between two fields that belong together: "400 x 300", "1 of 12", "from 3 to 5", "Remove after 7 days 0 hours".
 * `first` is the caption of the first field: some programs write all captions in small letters.
 */
export const isJoining = (text: string, first = '') =>
  /^(?:X|\p{Ll}{1,2})$/u.test(text.trim()) || (!/^\p{Ll}/u.test(first) && /^\p{Ll}[^:]*$/u.test(text.trim()));

/** A hint that shows what to write, not what it is: "e.g. Ada", "name@example.com", "12345 Berlin". */
export const isExample = (hint: string) => /^e\.? ?g\b|[\d@/]/i.test(hint);

/** Tells how things are: "Total: 24 €", "Showing 1 to 10", "Sent to ada@example.com", "Results for “tea”". */
const STATUS = /:\s+[\p{Sc}\d]|\d\s\p{L}+\s\d|\S@\S|\S\s(?:“[^”]+”|„[^“]+“|"[^"]+")$/u;

/** A value, such as "800 px", "0dB" or "1920 x 1080", unlike "1. Address", "3D", "2-factor code" and "3 latest:". */
export const isMeasure = (text: string) =>
  STATUS.test(text) ||
  /^[-+]?\d+(?:[.,:]\d+)*(?:dB|fps|m?s|k?Hz|[kKMGT]i?B|px|pt|[cm]?m)?(?:$|[\s%].*$)(?<!:)/s.test(text.trim());

/** Unlike a number with the letter of its unit: "$1.2M". */
export const hasWord = (text: string) => /^\P{N}*\p{L}|\p{L}{2}/u.test(text);

/** What is set on a button that opens a calendar: "12 May", "May 12th, 2026", "12.05.26". */
export const isDate = (text: string) =>
  /\b\d{1,2}(?:st|nd|rd|th)?\b.*\b(?:19|20)\d\d\b|\b(?:19|20)\d\d-\d\d\b|^\d{1,2}([./-])\d{1,2}\1\d{2}\b|^\d{1,2}\.? \p{L}+\.?$/u.test(
    text,
  );

/** Captions of sliders often say what is set: "Volume: 40 %". */
export const withoutValue = (caption: string) => caption.replace(/(?<=\p{L}): ?-?\d[\d.,]*\s?\S{0,3}$/u, '');

/** Such as "page-label-entry" or "toolbutton5", unlike "2026-12-27". */
export const isIdentifier = (name: string) =>
  /^(?=.*[a-z])[a-z\d]+(?:[-_][a-z\d]+)+$|^[a-z]*button\d+$/.test(name);

/** Libraries give their fields names that suit any of them: "Chips input.", "Editor, editor1", "slider-1". */
export const suitsAnyField = (name: string) =>
  /\.$/.test(name) || withoutIdentifier(name) !== name || isIdentifier(name);

/** Text editors add the one of their field to their name: "Editor, editor1". */
export const withoutIdentifier = (name: string) => name.replace(/(?<=\p{L}), [a-z]+[-_\d][-\w]*$/u, '');

/** Firefox names a document without a title after its address: "about:blank". */
export const isAddress = (name: string) => /^[a-z][a-z\d+.-]*:\S+$/.test(name);

export const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

export const lettersOf = (text: string) => wordsOf(text).join('');

/** How a switch is set. */
export const isSetting = (text: string) => /^(?:on|off)$/i.test(text);

/** Unlike those of a box to tick, these words never name a switch. */
export const isSwitchSetting = (text: string) =>
  /^(?:on|off|open|closed?|(?:en|dis)abled|(?:in)?active)$/i.test(text);

export const isSymbol = (name: string) => !/[\p{L}\p{N}]/u.test(name);

/**
 * Lists draw them in place of a photo: "AL" before "Ada Lovelace", "GR" before "Grace", "PDF"
 * before "plan.pdf" and "4" before "404".
 */
export const isInitials = (text: string, name: string) =>
  (/^\p{Lu}{1,3}$/u.test(text) &&
    (name.match(/(?<!\p{L})\p{L}/gu) ?? []).join('').toUpperCase().startsWith(text)) ||
  (/^\p{Lu}{2}$/u.test(text) && /^\p{L}{4}/u.test(name) && name.toUpperCase().startsWith(text)) ||
  (/^\d$/.test(text) && /^\d{2}/.test(name) && name.startsWith(text)) ||
  (/^\w{2,5}$/.test(text) && name.toLowerCase().endsWith(`.${text.toLowerCase()}`));

/** Arrows, simple shapes and small pictures, whichever way they are drawn. */
const SIGN =
  '[\\p{Emoji_Presentation}\\p{Emoji_Modifier}\\u200d\\ufe0f\\u2190-\\u21ff\\u25a0-\\u27bf\\u2b00-\\u2bff\\u{1f300}-\\u{1faff}«»‹›]';
/** Only one way to read each character, or a long row of stars would take for ever. */
const PICTURE = `(?:${SIGN}|(?!${SIGN})\\p{Extended_Pictographic}\\ufe0f)+`;
const EDGE_PICTURES = new RegExp(
  `^(?:${PICTURE}\\s+)+(?=.*\\p{L})|(?=\\s+${PICTURE})(?<=[\\p{L}\\p{N}].*)(?:\\s+${PICTURE})+$`,
  'gu',
);

/** Firefox tells them right before the name: "ALAda Lovelace". */
export function withoutInitials(text: string): string {
  const [, letters = '', name = ''] =
    /^(\p{Lu}{2,3})(\p{Lu}\p{Ll}.*)$/u.exec(text) ?? /^(\S+) (.*)$/u.exec(text) ?? [];
  return isInitials(letters, name) ? name : text;
}

/** Without the arrows and small pictures before and after a text, but with its quotation marks. */
export const withoutPictures = (text: string) =>
  /[«‹].*[»›]/.test(text) ? text : text.replace(EDGE_PICTURES, '');

/** Icon fonts draw their pictures with characters of the private use area, and pages keep room for one with no width. */
export const tidy = (text: string) =>
  text
    .replace(/\u200B/g, '')
    .replace(/[\s\p{Co}]+/gu, ' ')
    .trim()
    .replace(/(?<=\S)\s?:$/, '');

const ENTITIES: Record<string, string> = { amp: '&', gt: '>', lt: '<', nbsp: ' ', quot: '"' };

const MARKUP = /<\/[a-z]\w*>|<br\b/i;

/** Qt programs draw formatted texts in their lists, and tell them as they are written. */
export const withoutMarkup = (name: string) =>
  MARKUP.test(name)
    ? name
        .replace(/<br\b[^>]*>/gi, ' ')
        .replace(/<\/?[a-z][^<>]*>/gi, '')
        .replace(/&(\w+);/g, (entity, letters: string) => ENTITIES[letters] ?? entity)
    : name;

/** Qt Quick tells the sign before an access key too, as in "&Save" and "F&ind", but "R&D" has none. */
export const withoutAccessKey = (name: string) =>
  name.replace(/(?<!\S)&(?=\p{L})|(?<=\p{L})&(?=\p{Ll})/u, '');

/** LibreOffice leaves a sign for them in some names: "~Queries", "For~ms", "_Width". */
export const withoutOfficeKey = (name: string) =>
  name.replace(/^(\p{L}*)~(?=\p{L}+$)|^_(?=\p{Lu}\p{Ll}+$)/u, '$1');

/** How much longer an explanation is than what it explains. Two lines of one text are about as long. */
const EXPLAINING = 1.5;

/** Some buttons explain in a second line what the first one says. */
export function withoutExplanation(name: string): string {
  const [first = '', ...rest] = name.trim().split('\n');
  return rest.join(' ').length > EXPLAINING * first.length ? first : name;
}

/** GTK 4 names a nameless widget after its class, and a button after both its label and its content. */
export function withoutGtkFillers(name: string): string {
  if (CLASS_NAME.test(name)) return '';
  // The label still has the underscore before its access key.
  return (/^(.+) \1$/.exec(name) ?? /^(.+) \1$/.exec(name.replace('_', '')))?.[1] ?? name;
}

/** Impress names a slide and its placeholders after their classes. */
export const isShapeClass = (name: string) => /^(?:Presentation[A-Z]|PageShape:)/.test(name);

/** Its drawing areas explain themselves, and the tables of a text are numbered: "Table1-1". */
export const isOfficeArea = (name: string) => /\s\S+\.$|-\d+$/.test(name);

/** LibreOffice adds hints and what is chosen to its buttons' names, as in "Borders (Shift to overwrite)". */
export const withoutRemark = (name: string) => name.replace(/(?<=\S)\s\([^()]+\)$/, '');

/** Its buttons' tooltips add words to the name, as in "Align Center", or leave some out: "Rows Above". */
export function isTooltipOf(tooltip: string, name: string): boolean {
  const shown = tooltip.toLowerCase().split(' ');
  const told = name.toLowerCase().split(' ');
  const addsWords = told.every((word) => shown.includes(word));
  return name !== '' && (addsWords || (shown.length > 1 && shown.every((word) => told.includes(word))));
}

/** Unlike "Budget 12 2026.ods". */
const DAY =
  /^(?:\p{L}+\.?, )?(?:\d{1,4}([./-])\d{1,2}\1\d{2,4}|\d{1,2}\.? \p{L}+\.? \d{4}|\p{L}+\.? \d{1,2}, \d{4})$/u;
const TIME_ZONE =
  /^(?:Africa|America|Antarctica|Arctic|Asia|Atlantic|Australia|Etc|Europe|Indian|Pacific)\/\p{Lu}\S+$/u;

/** A button that picks something is named after what it has picked, or after its kind: "#FF0000", "(None)", "14:30". */
export const isPicked = (name: string) =>
  [/^(?:#[\dA-F]{6}|Color Selector|\(.+\)|\d{1,2}:\d\d(?: ?[AP]M)?)$/i, DAY, TIME_ZONE].some((form) =>
    form.test(name),
  );

/** Shown by a drop-down that has no value yet, or by one that says what the field behind it is: "Choose a room", "To:". */
export const isPrompt = (text: string) => /^\W*(?:choose|select)\b|:\s*$/i.test(text);

const LONGEST_NAME = 40;
const LONGEST_PHRASE = 50;

/** Before a colon stands what the words after it explain: "Text Tool: Create or edit text layers". */
const EXPLAINED = /^([^:\n]+): (?:\S+ ){2,}\S+/;

/** In tooltips also "Edit paths (N)" and "Stop (Space)", but a field can be named "Phone (Home)". */
const KEY = /(?<=\S)\s+\((?:\S|Space|Home|End|Del(?:ete)?|Enter|Esc(?:ape)?|Tab)\)$/;

/** As in "Click to add a new session". */
const CLICK_TO = /^Click (?:here )?to (\p{L})/u;

const PARAGRAPH_END = /<\/(?:div|h\d|li|p|tr)>/gi;

/** Some of Qt's programs print the name bold, or the keys grey: "<b>New Project</b> (Ctrl+N)". */
function firstParagraph(tooltip: string): string {
  if (!MARKUP.test(tooltip)) return tooltip;
  const lines = tooltip.replace(/\s+/g, ' ').replace(/<br\b[^>]*>/gi, '$&\n');
  return withoutMarkup(lines.replace(PARAGRAPH_END, '$&\n\n')).trim().split('\n\n')[0]!;
}

const textOfTooltip = (tooltip: string) =>
  shownName(withoutExplanation(firstParagraph(tooltip)))
    .replace(KEY, '')
    .replace(EXPLAINED, '$1')
    .replace(CLICK_TO, (_, first: string) => first.toUpperCase());

/** A short tooltip names its control; a long one explains it. */
export function nameInTooltip(tooltip: string): string {
  const told = textOfTooltip(tooltip);
  const name = told.length > LONGEST_NAME ? withoutRemark(told) : told;
  return name.length > LONGEST_NAME || /[<\n]|[^.]\.$/.test(name) ? '' : name;
}

/** For a control that nothing else names: a longer tooltip will do if it begins with a single phrase. */
export function phraseInTooltip(tooltip: string): string {
  const [phrase = ''] = textOfTooltip(tooltip).split(/(?<!\.)\.(?:\s(?=\p{Lu})|$)/u);
  return phrase.length > LONGEST_PHRASE || /[<\n.,:;!?]/.test(phrase) ? '' : phrase;
}
