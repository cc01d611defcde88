/** JSON values in the page's session or local storage. */
import { errorText } from '@/base/common/error-text'
import { logFrom } from './log'

export function setStorageItem(storage: globalThis.Storage, key: string, value: unknown) {
  const log = logFrom('common', 'setStorageItem')
  try {
    const text = JSON.stringify(value)
    storage.setItem(key, text)
    log(`jsonStr: ${text}`)
  } catch (error) {
    log(`value set err: ${errorText(error)}`)
  }
}

/** Empty when the item isn't there or is no JSON. */
export function getStorageItem<T>(storage: globalThis.Storage, key: string): T | '' {
  const log = logFrom('common', 'getStorageItem')
  const text = storage.getItem(key) ?? ''
  log(`res: ${text}`)
  if (!text) return ''
  try {
    return JSON.parse(text) as T
  } catch (error) {
    log(`res parse err: ${errorText(error)}`)
    return ''
  }
}
