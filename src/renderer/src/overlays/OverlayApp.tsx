import type { ComponentType } from 'react';
import './overlay.css';

/** By the name behind "#/overlay/". */
const views: Record<string, ComponentType> = {};

/** The interface of the small windows over the desktop. An unknown name draws nothing. */
export function OverlayApp() {
  const View = views[window.location.hash.slice('#/overlay/'.length)];
  if (!View) return null;
  return (
    <div className="overlay">
      <View />
    </div>
  );
}
