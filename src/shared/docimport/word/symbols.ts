// The signs that Word takes from symbol fonts, which have them in places of their own.

/** By the place of the first one of a row. */
const SIGNS = new Map<string | undefined, [number, string][]>(
  Object.entries({
    Symbol: [
      [
        0x20,
        ' !∀#∃%&∍()*+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}~',
      ],
      [0xa0, '€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…|—↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑'],
      [0xf1, '⟩∫'],
    ],
    Wingdings: [
      [0x21, '✏✂✁👓🔔📖🕯☎✆✉✉📪📫📬📭📁📂📄📄📄🗄⌛⌨🖱🖲💻💽💾💾✇✍✍✌👌👍👎☜☞☝☟✋☺😐☹💣☠⚐⚑✈☼💧❄'],
      [0x6c, '●❍■□'],
      [0x81, '①②③④⑤⑥⑦⑧⑨⑩'],
      [0x8c, '❶❷❸❹❺❻❼❽❾❿'],
      [0xa7, '▪□'],
      [0xdf, '←→↑↓↖↗↙↘←→↑↓↖↗↙↘⇦⇨⇧⇩⇔⇕'],
      [0xfb, '✗✓☒☑'],
    ],
    'Wingdings 2': [[0x4f, '✗✓☒☑☒☒']],
  }),
);

/** Nothing for a sign that is not known. */
export function signAt(font: string | undefined, place: number): string {
  // Word counts from 0xf000.
  const at = place & 0xff;
  const row = SIGNS.get(font)?.findLast(([first]) => first <= at);
  return (row && [...row[1]][at - row[0]]) ?? '';
}
