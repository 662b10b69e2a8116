import type { BlockType } from '../records';
import type { ExportCallout } from './document';
import { escapeHtml } from './richtext';

export interface BlockStyle {
  /** Shown when a callout has no title of its own. */
  label: string;
  bg: string;
  border: string;
  text: string;
  darkBg: string;
  darkText: string;
}

function style(
  label: string,
  bg: string,
  border: string,
  text: string,
  darkBg: string,
  darkText: string,
): BlockStyle {
  return { label, bg, border, text, darkBg, darkText };
}

/** How each type of callout looks. */
export const BLOCK_STYLES: Record<BlockType, BlockStyle> = {
  info: style('Note', '#eff6ff', '#3b82f6', '#1e3a8a', '#172554', '#bfdbfe'),
  warning: style('Warning', '#fffbeb', '#f59e0b', '#78350f', '#451a03', '#fde68a'),
  success: style('Tip', '#f0fdf4', '#22c55e', '#14532d', '#052e16', '#bbf7d0'),
  error: style('Important', '#fef2f2', '#ef4444', '#7f1d1d', '#450a0a', '#fecaca'),
  dark: style('', '#1e293b', '#0f172a', '#f8fafc', '#0b1220', '#e2e8f0'),
};

/** The callout's title and text. */
export function calloutContent({ type, title, html }: ExportCallout): string {
  const { label } = BLOCK_STYLES[type];
  // The direction of the callout is that of the person's own words.
  const head = title ? escapeHtml(title) : label && `<bdi>${label}</bdi>`;
  return (head && `<strong>${head}</strong>`) + html;
}

export function calloutHtml(callout: ExportCallout, className: string): string {
  return `<div class="${className} ${className}-${callout.type}" dir="auto">${calloutContent(callout)}</div>`;
}
