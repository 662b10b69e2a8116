import { readFileSync } from 'node:fs';
import { SCOPE, SEND_TO_CORE } from '../bridge/messages';
import type { Session } from '../engine/connection';
import { toServed } from '../engine/pageOrigin';
import { pageScripts } from '../engine/pageScripts';
import { permissionsOf } from '../session';
import type { PagePreferences, WebContents, WindowOptions } from '../types';

/** Fields inherit it, unless they say otherwise. */
const NO_SPELLCHECK =
  'addEventListener("DOMContentLoaded", () => { document.documentElement.spellcheck = false })';

/** Completes when all is in place: a document that the engine starts earlier would go without. */
export async function preparePage(session: Session, preferences: PagePreferences): Promise<void> {
  await Promise.all([
    session.send('Page.enable'),
    session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    ...(preferences.javascript === false
      ? [session.send('Emulation.setScriptExecutionDisabled', { value: true })]
      : installScripts(session, preferences)),
  ]);
}

function installScripts(
  session: Session,
  { preload, spellcheck = true }: PagePreferences,
): Promise<unknown>[] {
  const scripts = pageScripts();
  const bridge = preload ? `${scripts.bridge}\n${readFileSync(preload, 'utf8')}` : scripts.bridge;
  return [
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: SEND_TO_CORE, executionContextName: SCOPE }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.page }),
    ...(spellcheck ? [] : [session.send('Page.addScriptToEvaluateOnNewDocument', { source: NO_SPELLCHECK })]),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: bridge, worldName: SCOPE }),
  ];
}

/** What shows until the page has a title and colours of its own. */
export function dressPage(session: Session, { title, backgroundColor }: WindowOptions): void {
  if (title) session.tell('Runtime.evaluate', { expression: `document.title ||= ${JSON.stringify(title)}` });
  if (!backgroundColor) return;
  const value = Number.parseInt(backgroundColor.slice(1), 16);
  const color = { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
  session.tell('Emulation.setDefaultBackgroundColorOverride', { color });
}

/**
 * The engine asks nobody later, so it is told beforehand what the document may do. A page's session would not do: when
 * one that has set permissions ends, the engine resets those of all pages.
 */
export function permitPage(session: Session, contents: WebContents, url: string): void {
  const { origin } = new URL(toServed(url));
  for (const { name, granted } of permissionsOf(contents, url))
    session.connection.browser.tell('Browser.setPermission', {
      permission: { name },
      setting: granted ? 'granted' : 'denied',
      origin,
    });
}
