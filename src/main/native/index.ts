export type {
  HookConfig,
  HookEvent,
  NativeElement,
  NativeModule,
  NativeMonitor,
  NativeWindow,
  OcrResult,
  PlacedText,
  ShownElement,
} from '@platform';
export { createNativeDiagnostics } from './diagnostics';
export { loadNative, requireNative } from './loader';
