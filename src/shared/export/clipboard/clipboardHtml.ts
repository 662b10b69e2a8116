import { fontStack } from '../../brand';
import { safeAccent } from '../../colors';
import { branchSentence } from '../branches';
import { BLOCK_STYLES } from '../callouts';
import { textDirection } from '../direction';
import type { ExportCallout, ExportImageRef, ExportStep } from '../document';
import { escapeHtml, htmlToText } from '../richtext';
import { stepParts } from '../stepParts';
import type { ClipboardInput } from './clipboardText';

interface ClipboardHtmlInput extends ClipboardInput {
  accent: string;
  font: string;
  /** Null leaves the pictures out. */
  imageSrc: ((image: ExportImageRef) => string) | null;
}

const MAX_WIDTH = 640;

/** The guide as an HTML fragment. Mail programs and word processors keep only inline styles. */
export function renderClipboardHtml(input: ClipboardHtmlInput): string {
  const { doc, includeIntro } = input;
  const fontCss = `font-family:${fontStack(input.font).replaceAll('"', "'")}`;
  const parts = [
    `<h2 style="${fontCss};font-size:22px;margin:0 0 8px">${escapeHtml(doc.title)}</h2>`,
    includeIntro && doc.introText && richText(doc.introHtml, fontCss),
    ...doc.steps.flatMap((step) => stepHtml(step, input, fontCss)),
  ];
  return withDirections(parts.filter(Boolean).join('\n'));
}

const TEXT_TAG = /<(p|[uo]l|li|h[1-4]|blockquote|pre)(?: style="|(?=>))/g;

/** Mail programs and word processors know no automatic direction, so each text names its own where one is turned. */
function withDirections(html: string): string {
  const named = html.replace(TEXT_TAG, (tag, name: string, at: number) => {
    const text = htmlToText(html.slice(at, html.indexOf(`</${name}>`, at)));
    return /\p{L}/u.test(text) ? `<${name}${directed(text)}${tag.endsWith('"') ? '' : '"'}` : tag;
  });
  return named.includes(' dir="rtl"') ? named : html;
}

/** An attribute, and the beginning of a style. */
function directed(text: string): string {
  const direction = textDirection(text);
  return ` dir="${direction}" style="text-align:${direction === 'rtl' ? 'right' : 'left'};`;
}

function richText(html: string, fontCss: string): string {
  return html && `<div style="${fontCss};font-size:15px">${html}</div>`;
}

function stepHtml(step: ExportStep, input: ClipboardHtmlInput, fontCss: string): string[] {
  const write = {
    callout: (callout: ExportCallout) => blockTable(callout, fontCss),
    heading: () => heading(step, input, fontCss),
    text: () => richText(step.html, fontCss),
    picture: () => picture(step, input),
    choices: () => choices(step, fontCss),
  };
  return stepParts(step, write, true).flat();
}

function heading(step: ExportStep, { numbering, accent }: ClipboardHtmlInput, fontCss: string): string {
  const number =
    numbering && step.number ? `<span style="color:${safeAccent(accent)}">${step.number}.</span> ` : '';
  if (!number && !step.title) return '';
  const size = step.content ? 18 : step.depth > 0 ? 15 : 16;
  const style = `${fontCss};font-size:${size}px;font-weight:bold;margin:18px 0 4px`;
  return `<p style="${style}">${number}${escapeHtml(step.title)}</p>`;
}

function picture({ image, alt }: ExportStep, { imageSrc }: ClipboardHtmlInput): string {
  if (!image || !imageSrc) return '';
  const width = Math.min(MAX_WIDTH, image.width);
  const height = Math.round((image.height * width) / image.width);
  return (
    `<p style="margin:8px 0"><img src="${escapeHtml(imageSrc(image))}" width="${width}" height="${height}" ` +
    `alt="${escapeHtml(alt)}" style="max-width:100%;height:auto;border:1px solid #e2e8f0;border-radius:6px"></p>`
  );
}

function choices({ branches }: ExportStep, fontCss: string): string {
  if (branches.length === 0) return '';
  const items = branches.map((branch) => `<li>${escapeHtml(branchSentence(branch))}</li>`);
  return (
    `<p style="${fontCss};font-size:14px;font-weight:bold;margin:8px 0 2px">Choose your path</p>\n` +
    `<ul style="${fontCss};font-size:14px;margin:0">${items.join('')}</ul>`
  );
}

/** A table cell keeps its background and border where a pasted division loses them. */
function blockTable({ type, title, html }: ExportCallout, fontCss: string): string {
  const { label, bg, border, text } = BLOCK_STYLES[type];
  const head = escapeHtml(title || label);
  // Not by a label of ours.
  const words = title || htmlToText(html);
  const turned = textDirection(words) === 'rtl';
  const table = `border-collapse:collapse;margin:8px 0;width:100%;max-width:${MAX_WIDTH}px`;
  const cell = `background:${bg};border-${turned ? 'right' : 'left'}:4px solid ${border};color:${text};padding:8px 12px;${fontCss};font-size:14px`;
  return (
    `<table role="presentation" cellpadding="0" cellspacing="0" width="100%" style="${table}">` +
    `<tr><td${turned ? directed(words) : ' style="'}${cell}">${head && `<strong>${head}</strong><br>`}${html}</td></tr></table>`
  );
}
