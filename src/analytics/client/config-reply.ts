/** The border for configurations, fetched or cached: a field of the wrong shape counts as absent. */
import { isJsonObject } from '@/base/common/json'
import type { EventConfig } from '../common/service-contract'
import type { Fields } from './records'

export function soundConfig({ mid, mvs, mvn, mvc, ptime, ctime, paths, module, events }: Fields): Fields {
  const { args, jsArgs } = fieldsOf(module)
  return {
    ...keep({ mid, mvs, mvn, mvc, ptime, ctime }, (value) => isString(value) || typeof value === 'number'),
    // A path is appended to a host: without its slash it would become part of the host's name.
    paths: keep(fieldsOf(paths), (path) => isString(path) && path.startsWith('/')),
    module: { args: listOf(args, isString), jsArgs: listOf(jsArgs, isString) },
    events: listOf(events, isJsonObject)?.map(soundEntry),
  }
}

function soundEntry(entry: Fields): EventConfig {
  return {
    ...entry,
    eid: String(entry.eid),
    params: listOf(entry.params, isJsonObject)?.map(({ name }) => ({ name: String(name) })),
    eventArgs: listOf(entry.eventArgs, isString),
    jsEvtArgs: listOf(entry.jsEvtArgs, isString),
  }
}

const isString = (value: unknown) => typeof value === 'string'
const fieldsOf = (value: unknown) => (isJsonObject(value) ? value : {})

const listOf = <T>(value: unknown, isItem: (item: unknown) => item is T) =>
  Array.isArray(value) ? value.filter(isItem) : undefined

const keep = (fields: Fields, isSound: (value: unknown) => boolean) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => isSound(value)))
