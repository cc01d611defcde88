/** The latest upload token. It is kept until the window closes. */

import { ref } from 'vue'

const KEY = 'stsToken'

/** Getters and templates that use the token follow it. */
const latest = ref(sessionStorage.getItem(KEY) ?? '')

export const storedStsToken = () => latest.value

export function storeStsToken(token: string) {
  sessionStorage.setItem(KEY, token)
  latest.value = token
}
