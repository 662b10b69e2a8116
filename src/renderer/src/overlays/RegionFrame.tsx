import './regionFrame.css';

/** Outlines the captured region from outside. */
export function RegionFrame() {
  return <div aria-hidden="true" className="region-frame" />;
}
