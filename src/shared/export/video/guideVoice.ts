import type { Voice } from '../../speech';

/** The scripts that a voice of another one spells letter by letter, with the language that most often uses each. */
const SCRIPTS = (
  'Arab Armn Beng Cyrl Deva Ethi Geor Grek Gujr Guru Hang Hani Hebr Hira Kana Khmr Knda Laoo Mlym Mymr Orya Sinh ' +
  'Taml Telu Thai'
)
  .split(' ')
  .map((script) => ({
    letters: new RegExp(`\\p{Script=${script}}`, 'gu'),
    language: languageOf(`und-${script}`),
  }));

/** Names of programs and buttons often stay in Latin letters. */
const LEAST_SHARE = 0.2;

function languageOf(tag: string): string {
  try {
    return new Intl.Locale(tag).maximize().language;
  } catch {
    return '';
  }
}

/** The language of a text in another script than Latin, else null. */
function scriptLanguage(text: string): string | null {
  const counts = SCRIPTS.map(({ letters, language }) => ({
    language,
    count: text.match(letters)?.length ?? 0,
  }));
  const total = counts.reduce((sum, { count }) => sum + count, 0);
  if (total === 0 || total < LEAST_SHARE * text.match(/\p{L}/gu)!.length) return null;
  // Japanese is written with Chinese signs too.
  if (counts.some(({ language, count }) => language === 'ja' && count > 0)) return 'ja';
  return counts.reduce((most, next) => (next.count > most.count ? next : most)).language;
}

/** The voice that "Default" means for a text: empty for the system's own. */
export function defaultVoice(text: string, voices: readonly Voice[]): string {
  const language = scriptLanguage(text);
  if (!language) return '';
  const voice = voices.find((each) => languageOf(each.language ?? '') === language);
  if (voice) return voice.id;
  const name = new Intl.DisplayNames('en', { type: 'language' }).of(language);
  throw new Error(
    `This computer has no voice for ${name}. Choose another voice, or export without voiceover.`,
  );
}
