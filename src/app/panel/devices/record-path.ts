type Fields = Record<string, unknown>;

const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null;

/** The value of a field. Undefined when there is none; `null` is a value. A path like "leftSensorDetails.sensitivity" leads into a part. */
export const valueAt = (record: Fields, path: string): unknown =>
  path.split('.').reduce<unknown>((value, key) => (isRecord(value) && Object.hasOwn(value, key) ? value[key] : undefined), record);

export const has = (record: Fields, path: string): boolean => valueAt(record, path) !== undefined;

/** A copy with another value there. */
export function withValueAt<T extends Fields>(record: T, path: string, value: unknown): T {
  const [key, ...rest] = path.split('.') as [string, ...string[]];
  const part = record[key];
  return { ...record, [key]: rest.length ? withValueAt(isRecord(part) ? part : {}, rest.join('.'), value) : value };
}
