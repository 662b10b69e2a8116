import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { cutText, objectOrNull, textOr } from '@shared/json';
import { readJsonWithBackup, writeFileAtomic } from '../atomic';

/** This computer, as the online service knows it. */
export interface DeviceIdentity {
  id: string;
  name: string;
}

const UUID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

export function loadDevice(userData: string, hostName: string): DeviceIdentity {
  const name = cutText(hostName.replace(/[\x00-\x1f]/g, '').trim(), 60) || 'A computer';
  return { id: deviceId(join(userData, 'device.json')), name };
}

function deviceId(file: string): string {
  const stored = textOr(objectOrNull(readJsonWithBackup(file))?.id, '');
  if (UUID.test(stored)) return stored.toLowerCase();
  const id = randomUUID();
  try {
    writeFileAtomic(file, JSON.stringify({ id }));
  } catch (error) {
    // A full disk must not keep the application from starting.
    console.error('[cloud] The device id was not saved', error);
  }
  return id;
}
