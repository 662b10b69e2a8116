import type { ILevelsOptions, INumberingOptions, IStylesOptions } from 'docx';
import type { WordContext } from './context';
import { hex, rule, runLook } from './looks';
import { half } from './units';

export function styles({ template, accent }: WordContext): IStylesOptions {
  const { title, heading, stepTitle, text, dividers } = template.body;
  return {
    default: {
      document: {
        run: { font: text.font, size: half(text.size), color: hex(text.color, '334155') },
        paragraph: { spacing: { after: 80 } },
      },
      title: { run: runLook(title), paragraph: { spacing: { after: 80 } } },
      heading1: {
        run: runLook(heading),
        paragraph: {
          outlineLevel: 0,
          spacing: { before: 280, after: 140 },
          border: dividers ? { bottom: rule(6, accent, 4) } : undefined,
        },
      },
      heading2: {
        run: runLook(stepTitle),
        paragraph: { outlineLevel: 1, spacing: { before: 200, after: 100 } },
      },
      heading3: {
        run: runLook({ ...stepTitle, size: Math.max(6, stepTitle.size - 1.5) }),
        paragraph: { outlineLevel: 2, spacing: { before: 160, after: 80 } },
      },
      heading4: { paragraph: { outlineLevel: 3 } },
      heading5: { paragraph: { outlineLevel: 4 } },
    },
    // LibreOffice takes the look of a band's page count from the paragraph's style, not from its run.
    paragraphStyles: (['header', 'footer'] as const).map((id) => ({
      id,
      name: id,
      basedOn: 'Normal',
      run: runLook(template[id].look),
    })),
  };
}

// The writer replaces "{<reference>-1}" even in a person's text, so these are names that nobody types.
export const BULLETS = 'bullets-5f0c7e1a';
export const NUMBERS = 'numbers-5f0c7e1a';

export const DEEPEST_LEVEL = 2;

function level(at: number, format: ILevelsOptions['format'], text: string, hanging: number): ILevelsOptions {
  const indent = { left: 720 + at * 360, hanging };
  return { level: at, format, text, alignment: 'left', style: { paragraph: { indent } } };
}

export const numbering: INumberingOptions = {
  config: [
    { reference: BULLETS, levels: ['•', '◦', '▪'].map((sign, at) => level(at, 'bullet', sign, 260)) },
    {
      reference: NUMBERS,
      levels: (['decimal', 'lowerLetter', 'lowerRoman'] as const).map((format, at) =>
        level(at, format, `%${at + 1}.`, 300),
      ),
    },
  ],
};
