/** What the stored records say about the program's user: whether somebody is logged in, and how they are reached. */
import type { UseLoginMode } from './app-vocabulary'
import { Storage } from './storage'

export const isLogin = () => Boolean(Storage.getItem<{ token?: string }>('userInfo')?.token)

export const changeUseLogin = async (mode: UseLoginMode) => Storage.setItem('useLogin', { mode })

/** The phone number, else the mail address, else the name. The servers mask an address with many asterisks. */
export function getContactText(user: { phone?: string; email?: string; name?: string }): string {
  return user.phone || user.email?.replace(/\*+/g, '***') || user.name || ''
}
