/** Keeps the last item for each `guid`, at the position of the first. Integer ids are sorted to the front. */
export function uniqueByGuidWithNew<T extends { guid: string }>(records: readonly T[]): T[] {
  return Object.values(Object.fromEntries(records.map((record) => [record.guid, record])))
}

/** Whether a value is of the kind named in lower case: "array", "date", "null" ... */
export function isType(value: unknown, name: string): boolean {
  return Object.prototype.toString.call(value).slice(8, -1).toLowerCase() === name
}

/** A copy without the fields that hold 0, false, an empty string, null or undefined. */
export function removeEmptyKey<T extends object>(record: T = {} as T): Partial<T> {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value)) as Partial<T>
}
