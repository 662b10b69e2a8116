import type { PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { matching } from '../matching';
import { describeElement } from '../programs/element';
import { extentsOf } from '../programs/extents';
import type { Field } from '../programs/field';
import { frameOf } from '../programs/frame';
import type { Holder } from '../programs/keyboardFocus';
import { type Placement, toScreen } from '../programs/placement';
import { popupIn } from '../programs/popup';
import { controlTypeOf } from '../programs/roles';
import { toolkitOf } from '../programs/toolkit';
import { isWithin, parentOf, roleOf } from '../programs/tree';
import { type DesktopWindow, openWindows } from '../screen/windows';
import type { NativeElement } from '../types';
import { within } from '../within';

/** Finding a field's caption takes many calls, which a busy program answers slowly. */
const DESCRIBING_MS = 1500;

/** Knows fields by their names and places as soon as they have the keyboard: the end key may take them off the screen. */
export class FieldPlaces {
  private readonly known = new WeakMap<Holder, NativeElement>();
  private readonly looks = new WeakMap<Holder, Promise<void>>();

  constructor(private readonly activeWindow: () => Promise<DesktopWindow | null>) {}

  /** Finds out anew where it stands: its window may have moved. */
  locate(holder: Holder): Promise<void> {
    const look = this.look(holder).catch(() => {});
    this.looks.set(holder, look);
    return look;
  }

  private async placementOf({ ref }: Field): Promise<Placement | null> {
    const window = await this.activeWindow();
    const frame = window && (await frameOf(window));
    if (!frame || (await toolkitOf(ref)).placesPopups) return frame?.placement ?? null;
    const windows = await openWindows(await connectX11());
    const popups = windows.flatMap(({ handle, popup }) => (popup && handle === window.handle ? [popup] : []));
    const menus = await Promise.all(popups.map((popup) => popupIn(frame, popup)));
    const [menu] = await matching(
      menus.filter((one) => one !== null),
      (one) => isWithin(ref, one.ref),
    );
    return (menu ?? frame).placement;
  }

  /** At this very moment. */
  readonly placeOf = async ({ field }: Holder): Promise<PhysicalRect | null> => {
    const placement = field ? await this.placementOf(field) : null;
    return placement && toScreen(placement, await extentsOf(field!.ref));
  };

  private async look(holder: Holder): Promise<void> {
    const field = await holder.look;
    const placement = field ? await this.placementOf(field) : null;
    if (!placement) return;
    const found = await describeElement(field!.ref, placement);
    // The caption of a drop-down list belongs to the whole, not to the field in it.
    const outer = found.label ? null : await parentOf(field!.ref);
    const isList = outer && controlTypeOf(await roleOf(outer)) === 'ComboBox';
    if (isList) found.label = found.name = (await describeElement(outer, placement)).label;
    const before = this.known.get(holder);
    // By the time somebody asks, a page may have taken away the hint that named it, or the field itself.
    if (found.bounds.width === 0) return;
    const { name, label } = found.label || !before ? found : before;
    const isPassword = found.isPassword || (before?.isPassword ?? false);
    this.known.set(holder, { ...found, name, label, isPassword });
  }

  /** A field has taken the place of another one. */
  replace(former: Holder, holder: Holder): void {
    const known = this.known.get(former);
    if (known) this.known.set(holder, known);
  }

  boundsOf(holder: Holder): PhysicalRect | null {
    return this.known.get(holder)?.bounds ?? null;
  }

  textBoundsOf(holder: Holder): PhysicalRect | null {
    return this.known.get(holder)?.textBounds ?? null;
  }

  readonly elementOf = async (holder: Holder): Promise<NativeElement | null> => {
    await within(DESCRIBING_MS, this.looks.get(holder) ?? this.locate(holder), undefined);
    return this.known.get(holder) ?? null;
  };
}
