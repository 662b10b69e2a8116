import { expect, test, vi } from 'vitest';
import { eventually } from '../../../test/support/eventually';
import { ipcMain } from '../bridge/ipcMain';
import { SCOPE } from '../bridge/messages';
import { pack } from '../bridge/values';
import { type Connection, Session } from '../engine/connection';
import { PageContents } from './pageContents';

test('a page is known by its address, though it calls before the engine has told of its document', async () => {
  const send = vi.fn((method: string) =>
    method === 'Page.navigate' ? new Promise(() => {}) : Promise.resolve({}),
  );
  const session = new Session({ send, browser: { tell() {} } } as unknown as Connection, 'session');
  const contents = new PageContents({});
  contents.attach(session, 'main', {});
  void contents.navigate('http://localhost/page');
  await eventually(() => expect(send.mock.calls.map(([method]) => method)).toContain('Page.navigate'));

  session.emit('Page.frameNavigated', { frame: { id: 'main', url: 'file:///engine/blank.html' } });
  const caller = new Promise((resolve) => ipcMain.handle('ask', ({ frame }) => resolve(frame)));
  session.emit('Runtime.executionContextCreated', {
    context: { id: 1, name: SCOPE, auxData: { frameId: 'main' } },
  });
  const call = { kind: 'invoke', id: 1, channel: 'ask', args: { text: pack([]).text } };
  session.emit('Runtime.bindingCalled', { executionContextId: 1, payload: JSON.stringify(call) });
  expect(await caller).toEqual({ url: 'http://localhost/page', isTop: true });
});
