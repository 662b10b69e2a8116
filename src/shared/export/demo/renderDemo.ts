import type { BlockPosition } from '../../records';
import { branchCondition } from '../branches';
import { BLOCK_STYLES, calloutContent } from '../callouts';
import { followText } from '../direction';
import type { ExportBranch, ExportCallout, ExportDocument, ExportImageRef, ExportStep } from '../document';
import type { ExportOptions } from '../options';
import { escapeHtml } from '../richtext';
import { demoCss } from './demoCss';
import { PLAYER_SCRIPT } from './player';

interface DemoInput {
  doc: ExportDocument;
  options: Pick<ExportOptions, 'accent' | 'theme' | 'font' | 'includeIntro' | 'numbering'>;
  imageSrc(image: ExportImageRef): string;
}

/** JSON that cannot close the script element that holds it. */
export function scriptJson(value: unknown): string {
  return JSON.stringify(value).replace(
    /[<\u2028\u2029]/g,
    (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
}

/** The guide as one page that the reader clicks through, step by step. */
export function renderDemo({ doc, options, imageSrc }: DemoInput): string {
  const data = {
    title: doc.title,
    intro: options.includeIntro ? followText(doc.introHtml) : '',
    numbering: options.numbering,
    steps: doc.steps.map((step) => ({
      id: step.id,
      title: step.title,
      number: step.number,
      body: bodyHtml(step),
      image: step.image && {
        src: imageSrc(step.image),
        w: step.image.width,
        h: step.image.height,
        alt: step.alt,
      },
      hotspot: step.hotspot,
      choices: step.branches.map((branch) => choice(branch, doc.steps)),
    })),
  };
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="generator" content="Dovra">
<title>${escapeHtml(doc.title)}</title>
<style>${demoCss(options)}</style>
</head>
<body>
<div id="app">
<header class="bar">
<div id="title"></div>
<div class="progress"><div id="fill"></div></div>
<div id="count" class="count"></div>
<button id="restart" type="button">Restart</button>
</header>
<main id="stage" class="stage" aria-live="polite"></main>
</div>
<script type="application/json" id="data">${scriptJson(data)}</script>
<script>${PLAYER_SCRIPT}</script>
</body>
</html>
`;
}

const AT_PICTURE: readonly BlockPosition[] = ['before-image', 'after-image'];

function bodyHtml({ blocks, html }: ExportStep): string {
  const boxes = (atPicture: boolean) =>
    blocks
      .filter(({ position }) => AT_PICTURE.includes(position) === atPicture)
      .map(blockHtml)
      .join('');
  return followText(boxes(false) + html + boxes(true));
}

function blockHtml(callout: ExportCallout): string {
  const { border, bg, text } = BLOCK_STYLES[callout.type];
  const style = `border-color:${border};background:${bg};color:${text}`;
  return `<div class="block" dir="auto" style="${style}">${calloutContent(callout)}</div>`;
}

function choice({ label, target }: ExportBranch, steps: readonly ExportStep[]) {
  const condition = branchCondition(label);
  if (!target) return { label: `${condition} → finish`, to: steps.length };
  return {
    label: `${condition} → ${target.number ? `step ${target.number}` : target.title}`,
    to: steps.findIndex(({ id }) => id === target.id),
  };
}
