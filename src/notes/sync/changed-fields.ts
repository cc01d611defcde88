/** What a user can change on a record while its upload is under way, or while the cloud's record is on its way here. */
import { PURE_FIELDS } from '../cache/pure-note'

export const NOTE_FIELDS = [...PURE_FIELDS, 'contentKey']
export const TAG_FIELDS = ['name', 'deleted']
export const RESOURCE_FIELDS = ['sort', 'deleted']

export const differs = (record: object, other: object, fields: string[]): boolean =>
  fields.some((field) => Reflect.get(record, field) !== Reflect.get(other, field))
