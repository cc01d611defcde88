/** Which of the program's global tips may still be shown. */
import { Storage } from './storage'

export type TipKind = 'netWork' | 'spaceFull' | 'sfTipsComplete'

/** Undefined when the flag was never set. */
export const isEnableGloblaTips = (kind: TipKind) => Storage.getItem(kind)?.flag

export const setEnableGloblaTips = (kind: TipKind, flag: boolean) => Storage.setItem(kind, { flag })
