export type {
  HookConfig,
  HookEvent,
  NativeElement,
  NativeModule,
  NativeMonitor,
  NativeWindow,
  OcrResult,
} from '@platform';
export { createNativeDiagnostics } from './diagnostics';
export { loadNative, requireNative } from './loader';
