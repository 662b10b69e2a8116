import { InstanceLock } from '../../src/platform/desktop/instanceLock';

/** Holds the lock of a folder until it is killed, and says what it hears from other starts. */
const [folder = '', ...args] = process.argv.slice(2);
const lock = new InstanceLock(folder, (start) => console.log(JSON.stringify(start)));
const held = lock.acquire({ args, workingDirectory: process.cwd() });
console.log(held ? 'held' : 'refused');
if (held) setInterval(() => {}, 1000);
