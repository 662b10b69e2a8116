import { type ComponentType, useLayoutEffect } from 'react';
import './overlay.css';

/** By the name behind "#/overlay/". */
const views: Record<string, ComponentType> = {};

/** The interface of the small windows over the desktop. An unknown name draws nothing. */
export function OverlayApp() {
  useLayoutEffect(() => document.documentElement.classList.add('overlay'), []);
  const View = views[window.location.hash.slice('#/overlay/'.length)];
  return View && <View />;
}
