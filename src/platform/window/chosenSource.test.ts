import { beforeAll, expect, test, vi } from 'vitest';
import type { Desktop } from '../../../test/e2e/desktop';
import { EnginePage, startPageEngine } from '../../../test/support/enginePage';
import { eventually } from '../../../test/support/eventually';
import { openScreen, screen } from '../desktop/screen';
import { desktopCapturer } from '../desktopCapturer';
import { session } from '../session';

let desktop: Desktop;
let page: EnginePage;

beforeAll(async () => {
  desktop = await startPageEngine();
  await openScreen();
  session.setPermissionRequestHandler(() => true);
  session.setPermissionCheckHandler(() => true);
  page = await EnginePage.open(desktop);
});

/** The size of the picture that the page gets, or the name of the error. */
const capture = () =>
  page.run(async () => {
    try {
      const stream = await navigator.mediaDevices.getDisplayMedia({ video: true });
      const video = Object.assign(document.createElement('video'), { srcObject: stream });
      await video.play();
      for (const track of stream.getTracks()) track.stop();
      return `${video.videoWidth}x${video.videoHeight}`;
    } catch (error) {
      return (error as Error).name;
    }
  });

test('a page captures the source that the core chose, and none without its choice', async () => {
  expect(await capture()).toBe('NotAllowedError');

  const other = await EnginePage.open(desktop, { width: 500, height: 300, title: 'Other' });
  await other.run(() => {
    document.title = 'Other program';
  });
  const find = async () => {
    const sources = await desktopCapturer.getSources({ thumbnail: { width: 320, height: 180 } });
    return sources.find(({ name }) => name === 'Other program')!;
  };
  await eventually(async () => expect(await find()).toBeDefined());
  const source = await find();
  expect(source).toMatchObject({ kind: 'window', thumbnail: expect.stringMatching(/^data:image\/png/) });
  session.setDisplayMediaHandler(() => ({ sourceId: source.id }));
  // With the window manager's frame.
  expect(await capture()).toMatch(/^50\dx3[1-4]\d$/);

  const [display] = await desktopCapturer.getSources();
  session.setDisplayMediaHandler(() => ({ sourceId: display!.id }));
  expect(await capture()).toBe('1600x1000');
});

test('each of several screens can be captured', async () => {
  const [whole] = screen.getAllDisplays();
  const part = (id: string, x: number, width: number) => ({
    ...whole!,
    id,
    physicalBounds: { x, y: 0, width, height: 1000 },
  });
  vi.spyOn(screen, 'getAllDisplays').mockReturnValue([part('1', 0, 1000), part('2', 1000, 600)]);
  session.setDisplayMediaHandler(() => ({ sourceId: 'screen:2:0' }));
  expect(await capture()).toBe('600x1000');
});
