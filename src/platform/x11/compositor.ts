import type { XConnection } from './connection';

/** Whether a compositing manager blends translucent windows just now. */
export async function hasCompositor({ request, atom }: XConnection): Promise<boolean> {
  return (await request<number>('GetSelectionOwner', await atom('_NET_WM_CM_S0'))) !== 0;
}
