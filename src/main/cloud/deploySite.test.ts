import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { testCloud, testCloudService } from '../../../test/support/cloudService/testCloud';
import { Reply } from '../../../test/support/standInServer';
import { testFolder } from '../db/testLibrary';
import { jobs } from '../service/cancellableJobs';

async function setUp() {
  const service = await testCloudService();
  const workDir = testFolder();
  const { api } = testCloud(service, { workDir });
  await api.createSite('help');
  const root = join(workDir, 'site');
  function build(contents: Record<string, string>) {
    mkdirSync(root);
    const files = Object.entries(contents).map(([path, text]) => {
      writeFileSync(join(root, path), text);
      return { path, size: text.length, sha256: createHash('sha256').update(text).digest('hex') };
    });
    writeFileSync(join(root, 'dovra-site.json'), JSON.stringify({ format: 'dovra-site', guides: 1, files }));
  }
  const publish = async (folder = root) =>
    (await api.publish({ id: 'run', site: 'help', index: join(folder, 'index.html') }))!;
  return { service, workDir, root, build, publish };
}

it('sends only the contents that the service lacks', async () => {
  const { root, build, publish } = await setUp();
  build({ 'index.html': 'home', 'a.html': 'same', 'b.html': 'same' });
  const { url, ...counts } = await publish();
  expect(counts).toEqual({ uploaded: 2, files: 3, bytes: 12 });
  expect(await (await fetch(`${url}b.html`)).text()).toBe('same');
  expect(existsSync(root)).toBe(false);
  build({ 'index.html': 'same' });
  expect(await publish()).toMatchObject({ uploaded: 0, files: 1 });
});

it('leaves the website alone when cancelled before it is switched over', async () => {
  const { service, build, publish } = await setUp();
  build({ 'index.html': 'home' });
  service.fault(/PUT/, () => {
    jobs.cancel('run');
    return new Promise(() => {});
  });
  expect(await publish()).toBeNull();
  expect(service.received(/finish/)).toEqual([]);

  build({ 'index.html': 'home' });
  service.fault('POST */finish', () => jobs.cancel('run'));
  expect(await publish()).toMatchObject({ files: 1 });
});

it('warns after Cancel that the website may still change only when the service was asked to switch it', async () => {
  const { service, build, publish } = await setUp();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const cancelAndWait = () => {
    jobs.cancel('run');
    vi.advanceTimersByTime(5000);
  };
  build({ 'index.html': 'home' });
  const checkingFiles = publish();
  cancelAndWait();
  expect(await checkingFiles).toBeNull();

  build({ 'index.html': 'home' });
  service.fault('POST */finish', () => {
    cancelAndWait();
    return new Promise(() => {});
  });
  await expect(publish()).rejects.toThrow('may still make it');
});

it('publishes nothing but what was just built', async () => {
  const { service, workDir, root, build, publish } = await setUp();
  for (const folder of [workDir, testFolder(), `${workDir}/site/../..`]) {
    await expect(publish(folder)).rejects.toThrow('Dovra can only publish a website it just built.');
    expect(existsSync(workDir)).toBe(true);
  }
  build({ '../secret': 'text' });
  await expect(publish()).rejects.toThrow('The website contains a file outside its folder.');
  expect(existsSync(root)).toBe(false);

  build({ 'index.html': 'home' });
  service.fault('POST */deployments', () => writeFileSync(join(root, 'index.html'), 'evil'));
  await expect(publish()).rejects.toThrow('index.html changed while publishing. Try again.');

  for (const answer of [
    { id: '../../../backups' },
    { id: '..' },
    { id: 'a', upload: [{ sha256: 'other' }] },
  ]) {
    build({ 'index.html': 'home' });
    service.fault('POST */deployments', new Reply(200, answer));
    await expect(publish()).rejects.toThrow(/couldn’t read|isn’t part of this website/);
  }
  expect(service.received(/finish|PUT/)).toEqual([]);
});
