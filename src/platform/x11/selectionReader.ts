// X11 selections (ICCCM), the requestor's side, with INCR transfers.
import type { XEvent } from 'x11';
import type { XConnection } from './connection';

const NEW_VALUE = 0;
const ANY_TYPE = 0;
const WHOLE_VALUE = 0x1fffffff;
/** An owner that sends nothing for so long has hung. */
const SILENCE_MS = 5000;

/** Asks the program that owns the selection for one form of its content; null when it has no such form. */
export async function readSelection(
  connection: XConnection,
  selection: number,
  target: number,
): Promise<Buffer | null> {
  const { X, root, atom } = connection;
  const [incremental, property] = await Promise.all([atom('INCR'), atom('DOVRA_SELECTION')]);
  const window = X.AllocID();
  X.CreateWindow(window, root, 0, 0, 1, 1, 0, 0, 0, 0, { eventMask: X.eventMask.PropertyChange });

  return new Promise<Buffer | null>((resolve, reject) => {
    const parts: Buffer[] = [];
    let inParts = false;
    const silence = setTimeout(() => finish(null), SILENCE_MS);
    const finish = (value: Buffer | null, error?: Error | null) => {
      clearTimeout(silence);
      X.off('event', hear);
      X.DestroyWindow(window);
      if (error) reject(error);
      else resolve(value);
    };
    /** Deleting the property asks the owner for the next part. */
    const take = () =>
      X.GetProperty(
        1,
        window,
        property,
        ANY_TYPE,
        0,
        WHOLE_VALUE,
        (error: Error | null, part: { type: number; data: Buffer }) => {
          silence.refresh();
          if (error) finish(null, error);
          else if (part.type === incremental) inParts = true;
          else {
            parts.push(part.data);
            if (!inParts || part.data.length === 0) finish(Buffer.concat(parts));
          }
          return true;
        },
      );
    const hear = (event: XEvent) => {
      if (event.name === 'SelectionNotify' && event.requestor === window) {
        if (event.property) take();
        else finish(null);
      }
      if (inParts && event.name === 'PropertyNotify' && event.wid === window && event.state === NEW_VALUE)
        take();
    };
    X.on('event', hear);
    X.ConvertSelection(window, selection, target, property, 0);
  });
}
