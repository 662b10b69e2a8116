export { GuideMeController } from './controller';
export { OverlayWindow } from './overlayWindow';
