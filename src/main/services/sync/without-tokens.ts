/** Takes login tokens out of a sync message before it is logged: every copy of the program can read that log. */
import { isJSON } from '@/base/common/json'

const LEFT_OUT = '***'

/** Tokens are found by their field's name, also inside JSON strings, and the login's own wherever it stands. */
export function withoutTokens(message: unknown, loginToken: string | undefined): string {
  function clean(key: string, value: unknown): unknown {
    if (/token|cookie/i.test(key)) return LEFT_OUT
    if (typeof value !== 'string') return value
    if (isJSON(value)) return JSON.stringify(JSON.parse(value), clean)
    return loginToken ? value.replaceAll(loginToken, LEFT_OUT) : value
  }
  return JSON.stringify(message, clean)
}
