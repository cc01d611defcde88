/** Texts that name the computer's WLAN, in quotes. At a network cable there is no name: then the quotes go, too. */
import { t, type TextKey } from '@/base/texts'

/** Stands in no text. */
const NOTHING = '\0'

export const textWithNetwork = (key: TextKey, wlanName: string) => t(key, wlanName || NOTHING).replace(/\s?\S\0\S/, '')
