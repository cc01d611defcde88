/** Masks personal data in an event's parameters, by the rules of the event's configuration. */
import { getJsonParse } from '@/base/common/json'
import { log } from '../log'
import type { Fields } from '../records'
import { randomHex } from './ids'
import { MaskEntities } from './mask-entities'

type Strategy = (match: string, entity: string) => string

const mask = (match: string) => '*'.repeat(match.length)

const FIXED_MASKS: Record<string, (match: string) => string> = {
  idCard: (id) => (id.length === 15 ? `${id.slice(0, 12)}**${id[14]}` : `${id.slice(0, 14)}**${id[16]}*`),
  email: (address) => `***${address.slice(address.indexOf('@'))}`,
  phoneNum: (number) => `${number.replace(/^\+?86/, '').slice(0, 4)}********`,
  creditCard: (number) => number.slice(0, 6) + mask(number.slice(6)),
}

const MaskStrategies = new Map<unknown, Strategy>([
  ['mask', mask],
  ['fixedMask', (match, entity) => (FIXED_MASKS[entity] ?? mask)(match)],
  // It only looks like a digest: the digits are new for every match.
  ['hmacSha256', () => randomHex(64)],
  ['remove', () => ''],
])

/** Takes and returns JSON. When masking fails, it returns the parameters unchanged. */
export async function desensitize(paramsText: string, rulesText?: string): Promise<string> {
  const rules = readRules(rulesText)
  if (!paramsText || !rules.length) return paramsText
  const masked = (value: unknown) => {
    const text = typeof value === 'object' ? JSON.stringify(value) : String(value)
    return rules.reduce((result, rule) => rule(result), text)
  }
  try {
    const params = Object.entries(JSON.parse(paramsText) as Fields)
    return JSON.stringify(Object.fromEntries(params.map(([name, value]) => [name, value && masked(value)])))
  } catch (error) {
    log.error('[desensitization]参数脱敏处理出错: ', error)
    return paramsText
  }
}

function readRules(rulesText?: string): ((text: string) => string)[] {
  const chosen = getJsonParse(rulesText) as Fields
  return Object.entries(MaskEntities).flatMap(([entity, pattern]) => {
    const strategy = MaskStrategies.get(chosen[entity])
    if (!strategy) return []
    return (text: string) => (pattern ? text.replace(pattern, (match) => strategy(match, entity)) : text)
  })
}
