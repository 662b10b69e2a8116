// LibreOffice names some of its buttons in full, or at all, only in the tooltips that it shows.
import { setTimeout } from 'node:timers/promises';
import { withoutSecrets } from '../addressSecrets';
import type { NativeElement } from '../types';
import { listen, type Ref } from './bus';
import { isWidget } from './element';
import { isTooltipOf, nameInTooltip, shownName, withoutRemark } from './names';
import { NARROW_LETTER } from './ownName';
import { ROLE } from './roles';
import { applicationsOf, nameOf, roleOf } from './tree';

/** A new tooltip tells only that it is visible. */
const EVENTS = ['object:state-changed:showing', 'object:state-changed:visible'];
/** Whole toolbars come up at once, a tooltip alone. */
const ALONE_MS = 20;

export const isOffice = ({ processName }: NativeElement) => processName.startsWith('soffice');

/** Hears each tooltip that a process shows; answers the function that stops it. */
export async function watchTooltips(pid: number, heed: (text: string) => void): Promise<() => void> {
  const [application] = await applicationsOf(pid);
  if (!application) return () => {};
  let latest: Ref | null = null;
  return listen(
    EVENTS,
    async ({ name, detail, value, source }) => {
      const isShown =
        name === 'StateChanged' && value === 1 && (detail === 'showing' || detail === 'visible');
      if (!isShown || source[0] !== application[0]) return;
      latest = source;
      await setTimeout(ALONE_MS);
      if (latest !== source || (await roleOf(source).catch(() => 0)) !== ROLE.toolTip) return;
      heed(await nameOf(source));
    },
    application[0],
  );
}

/** Of GTK's buttons a longer name would be told, and a document's texts have tooltips that tell other things. */
export function labelWithTooltip(element: NativeElement, tooltip: string): string {
  const name = withoutSecrets(nameInTooltip(withoutRemark(shownName(tooltip))));
  const { label, bounds } = element;
  if (isWidget(element)) return label || name;
  const mayShowLabel = bounds.width >= label.length * NARROW_LETTER;
  const isShorter = name.length < label.length;
  return isTooltipOf(name, label) && !(isShorter && mayShowLabel) ? name : label;
}
