import type { DeviceField } from '../../contracts/network/device-fields.js';
import { jsonBytes } from '../../contracts/request.js';

const MAX_BYTES = 80;

/** These fields of a saved record. Long values are named, not cut: a part could be taken for the whole. */
export function project(recordJson: string, fields: readonly DeviceField[]) {
  const record: Partial<Record<DeviceField, string>> = JSON.parse(recordJson);
  const values: Record<string, string> = {};
  const omittedFields: string[] = [];
  for (const field of fields) {
    const value = record[field];
    if (value === undefined) continue;
    if (jsonBytes(value) <= MAX_BYTES) values[field] = value;
    else omittedFields.push(field);
  }
  return { values, omittedFields };
}
