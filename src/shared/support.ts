/** What a problem report tells about the computer and the run. */
export interface Diagnostics {
  appVersion: string;
  build: 'packaged' | 'development';
  platform: string;
  osRelease: string;
  architecture: string;
  nodeVersion: string;
  engineVersion: string;
  v8Version: string;
  uptimeSeconds: number;
  /** Sizes in device-independent pixels. */
  displays: { width: number; height: number; scaleFactor: number }[];
}

export interface RecentError {
  at: string;
  /** Where it was caught, such as "App action". */
  source: string;
  message: string;
}

export interface ProblemReport {
  title: string;
  description: string;
  steps: string;
  expected: string;
  category: string;
  frequency: string;
  contact: string;
  createdAt: string;
  diagnostics: Diagnostics | null;
  errors: RecentError[];
}

/** A picture that the person attached: a JPEG file. */
export interface ReportImage {
  bytes: Uint8Array;
}

export interface ReportReceipt {
  id: string;
}

export const MAX_REPORT_IMAGES = 5;
export const MAX_REPORT_DISPLAYS = 32;
export const MAX_REPORT_ERRORS = 20;
export const MAX_REPORT_IMAGE_BYTES = 5 * 1024 * 1024;
export const MAX_REPORT_TOTAL_BYTES = 15 * 1024 * 1024;

/** Where reports go. While this is a placeholder address, reports can only be saved. */
export const REPORT_INTAKE = 'https://account.dovra.example/api/v1/error-reports';

const PLACEHOLDER_HOST = /^(?:localhost|example\.(?:net|org)|(?:.+\.)?example\.com|(?:.+\.)?example)$/;

export function supportSubmissionEnabled(intake = REPORT_INTAKE): boolean {
  const { protocol, hostname } = new URL(intake);
  return protocol === 'https:' && !PLACEHOLDER_HOST.test(hostname);
}

const MAX_ERROR_TEXT = 2000;
/** Far more than is kept; a longer text would only cost time. */
const MAX_SCRUBBED = 10_000;

const PRIVATE_PARTS: [pattern: RegExp, shown: string][] = [
  [/(?:bearer|basic)\s+[^\s"'<>]+/gi, 'Bearer [redacted]'],
  [/((?:api[_-]?key|token|secret|password|authorization)["']?\s*[:=]\s*["']?)[^\s"'&,}]+/gi, '$1[redacted]'],
  // The core's own sentences name a path in brackets, where it may hold spaces.
  [/\((?:[a-z]:)?[\\/](?:users|home|root)[\\/][^()]*\)/gi, '([local path])'],
  [/[a-z]:[\\/](?:users|home)[\\/][^\s"'<>]+/gi, '[local path]'],
  // A path inside a web address is left to the next rule.
  [/(?<![\w.:/-])\/(?:home|root|users)\/[^\s"'<>]+/gi, '[local path]'],
  [/(?:https?|vl-img|file):\/\/[^\s)"'<>]+/gi, '[URL]'],
  [/[\p{L}\w.+-]+@[\w.-]+\.[a-z]{2,}/giu, '[email]'],
];

/** An error's text without credentials, personal paths and addresses. */
export function scrubReportError(text: string): string {
  let scrubbed = text.slice(0, MAX_SCRUBBED);
  for (const [pattern, shown] of PRIVATE_PARTS) scrubbed = scrubbed.replace(pattern, shown);
  return scrubbed.slice(0, MAX_ERROR_TEXT);
}
