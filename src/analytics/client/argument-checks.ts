/** Checks of what callers pass to the client. Each failure is a log line that begins with the call's scope. */
import { isType } from '@/base/common/records'
import { log } from './log'
import type { Fields } from './records'

type TypeName = 'function' | 'string' | 'boolean' | 'number' | 'array'

export const hasValue = (value: unknown) => value !== undefined && value !== null && value !== ''

export function checksOf(scope: string, argument: unknown) {
  const fields: Fields = Object(argument)

  function refuse(field: string, complaint: string) {
    log.error(`[${scope}]${field}参数${complaint}，请检查`)
    return false
  }

  return {
    required: (...names: string[]) => names.every((name) => hasValue(fields[name]) || refuse(name, '必须配置')),

    /** An absent field passes. */
    typed<T>(name: string, type: TypeName, isValid?: (value: T) => boolean): boolean {
      const value = fields[name]
      if (value === undefined) return true
      const isOfType = type === 'function' ? typeof value === type : isType(value, type)
      if (!isOfType) return refuse(name, `不是${type}类型`)
      return isValid?.(value as T) === false ? refuse(name, '格式错误') : true
    },
  }
}
