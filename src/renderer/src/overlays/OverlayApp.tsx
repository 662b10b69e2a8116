import type { ComponentType } from 'react';
import { ControlBar } from './ControlBar';
import { GuideMeOverlay } from './guideMe/GuideMeOverlay';
import { RegionFrame } from './RegionFrame';
import { RegionPicker } from './RegionPicker';
import './overlay.css';

/** By the name behind "#/overlay/". */
const views: Record<string, ComponentType> = {
  control: ControlBar,
  frame: RegionFrame,
  region: RegionPicker,
  guideme: GuideMeOverlay,
};

// Whatever program lies beneath, dark overlays stand out from it; the person's theme is for the main window.
document.documentElement.dataset.theme = 'dark';
document.documentElement.style.background = 'transparent';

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
