// Qt Quick draws whole parts of some widget windows, such as the side bar of a settings program.
import type { Ref } from './bus';
import type { Frame } from './element';
import { extentsOf, isShown } from './extents';
import { toScreen } from './placement';
import { controlTypeOf } from './roles';
import { applicationOf, childCountOf, childrenOf, roleOf, toolkitOf } from './tree';

/** Their controls are told as those of another window, which never shows. Only its size says where it belongs. */
export async function sceneIn(widget: Ref, { placement }: Frame): Promise<Frame | null> {
  const [toolkit, role] = await Promise.all([toolkitOf(widget), roleOf(widget)]);
  if (toolkit !== 'Qt' || controlTypeOf(role) !== 'Pane' || (await childCountOf(widget)) > 0) return null;
  const [place, frames] = await Promise.all([extentsOf(widget), childrenOf(applicationOf(widget))]);
  const told = await Promise.all(
    frames.map(async (ref) => ({ ref, bounds: await extentsOf(ref), isOpen: await isShown(ref) })),
  );
  const [scene, another] = told.filter(
    ({ bounds, isOpen }) => !isOpen && bounds.width === place.width && bounds.height === place.height,
  );
  if (!scene || another) return null;
  const { scale } = placement;
  const { x, y } = toScreen(placement, place);
  return {
    ref: scene.ref,
    placement: { scale, x: x - scene.bounds.x * scale, y: y - scene.bounds.y * scale },
  };
}
