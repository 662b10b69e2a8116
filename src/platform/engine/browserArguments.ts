import { statfsSync } from 'node:fs';
import { OFFERED_TITLE } from '../window/mirror';

const ROOMY_SHARED_MEMORY = 1 << 30;

/** What a browser offers around pages and an application has no use for. */
const unwantedFeatures = [
  'AutofillServerCommunication',
  'CertificateTransparencyComponentUpdater',
  'DestroyProfileOnBrowserClose',
  'DialMediaRouteProvider',
  'DocumentPictureInPictureAPI',
  'GlobalMediaControls',
  'HttpsUpgrades',
  'IntensiveWakeUpThrottling',
  'InterestFeedContentSuggestions',
  'MediaRouter',
  'OptimizationHints',
  // Keeps every address that was shown in `ukm_db`.
  'SegmentationPlatform',
  'SegmentationPlatformUkmEngine',
  'Translate',
];

const quiet = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-service-autorun',
  '--no-pings',
  '--noerrdialogs',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-component-extensions-with-background-pages',
  '--disable-prompt-on-repost',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--metrics-recording-only',
  '--password-store=basic',
  '--deny-permission-prompts',
  `--disable-features=${unwantedFeatures.join()}`,
];

/** Recordings and waiting answers go on while their window is covered, minimised or in the tray. */
const awake = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-hang-monitor',
];

export function browserArguments(options: {
  profile: string;
  /** Name that window managers group the windows under. */
  windowClass: string;
  windowSize: { width: number; height: number };
  scaleFactor: number;
  /** A development copy may load its pages from a server of this computer. */
  localServer: boolean;
  /** Set in end-to-end tests, which drive the pages from outside. */
  debuggingPort?: string;
  /** Set in end-to-end tests: a WAV file that stands in for the microphone. */
  microphoneFile?: string;
}): string[] {
  const args = [
    '--remote-debugging-pipe=cbor',
    `--user-data-dir=${options.profile}`,
    `--class=${options.windowClass}`,
    `--window-size=${options.windowSize.width},${options.windowSize.height}`,
    `--force-device-scale-factor=${options.scaleFactor}`,
    '--ozone-platform=x11',
    // Previews never share a process with the page that shows them.
    '--site-per-process',
    '--autoplay-policy=no-user-gesture-required',
    '--animation-duration-scale=0',
    '--auto-select-screen-capture-source',
    `--auto-select-window-capture-source-by-title=${OFFERED_TITLE}`,
    // No page has business with the network; the interceptor answers everything that is allowed.
    `--host-resolver-rules=MAP * ~NOTFOUND${options.localServer ? ', EXCLUDE localhost' : ''}`,
    '--no-proxy-server',
    // Without it, a warning about these flags lies across every window. The sandbox stays on.
    '--test-type',
    // Windows come and go while the application stays. Switched-off extensions would undo this.
    '--keep-alive-for-test',
    ...quiet,
    ...awake,
  ];
  if (options.debuggingPort) args.push(`--remote-debugging-port=${options.debuggingPort}`);
  if (options.microphoneFile)
    args.push(
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${options.microphoneFile}`,
    );
  // The browser refuses its sandbox to root.
  if (process.getuid?.() === 0) args.push('--no-sandbox');
  if (sharedMemory() < ROOMY_SHARED_MEMORY) args.push('--disable-dev-shm-usage');
  return args;
}

function sharedMemory(): number {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm');
    return bavail * bsize;
  } catch {
    return 0;
  }
}
