import { type DeviceField, deviceFields } from '../../contracts/network/device-fields.js';
import type { onlineState } from '../../contracts/network/device-records.js';

export interface InventoryDevice {
  /** Names the device in every inventory. */
  readonly deviceId: string;
  readonly online: onlineState;
  readonly record: Readonly<Record<DeviceField, string>>;
}

const MAX_DEVICES = 50_000;
const MAX_ID = 200;

/** The devices in the answer of the device tool. One that cannot be understood spoils them all: the error names it. */
export function devicesIn(text: string): InventoryDevice[] {
  const list: unknown = parseExactly(text);
  if (!Array.isArray(list)) throw new Error('The inventory is no list.');
  if (list.length > MAX_DEVICES) throw new Error(`The inventory has ${list.length} devices.`);
  const found = new Map<string, InventoryDevice>();
  for (const [place, entry] of list.entries()) {
    const record = recordOf(entry);
    const deviceId = record && idOf(record);
    if (!deviceId) throw new Error(`Entry ${place + 1} of the inventory has neither a MAC nor an IP address.`);
    if (found.has(deviceId)) throw new Error(`The inventory has ${deviceId} twice.`);
    found.set(deviceId, { deviceId, online: stateOf(record), record });
  }
  return [...found.values()];
}

export const stateOf = ({ isonline }: Partial<Record<DeviceField, string>>): onlineState =>
  isonline === 'true' ? 'online' : isonline === 'false' ? 'offline' : 'unknown';

function recordOf(entry: unknown): InventoryDevice['record'] | undefined {
  if (typeof entry !== 'object' || entry === null) return undefined;
  const values = new Map<string, unknown>(Object.entries(entry));
  const record = deviceFields.map((field) => [field, textOf(values.get(field))]);
  return Object.fromEntries(record);
}

/** Addresses change hands, so a device is known by its hardware where that tells one. */
function idOf({ mac, ipaddress }: InventoryDevice['record']): string | undefined {
  const pairs = /^[0-9a-f]{2}([:-]?[0-9a-f]{2}){5}$/i.test(mac) ? mac.match(/[0-9a-f]{2}/gi) : null;
  if (pairs?.some((pair) => pair !== '00')) return pairs.join('-').toUpperCase();
  return ipaddress.length <= MAX_ID ? ipaddress : undefined;
}

/** Stands before the digits of what was a number. */
const NUMBER = '\0';

/** As `JSON.parse`, which would round long numbers: each becomes a text of its digits, with a mark before it. */
function parseExactly(text: string): unknown {
  JSON.parse(text); // refuses what is no JSON, so that the expression below meets whole texts only
  const marked = text.replace(/"[^"\\]*(?:\\.[^"\\]*)*"|-?\d[\d.eE+-]*/g, (token) =>
    token.startsWith('"') ? token : JSON.stringify(NUMBER + token),
  );
  return JSON.parse(marked);
}

function textOf(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (typeof value === 'string') return value.startsWith(NUMBER) ? value.slice(1) : value;
  return JSON.stringify(value).replace(/"\\u0000([\d.eE+-]+)"/g, '$1');
}
