/** Distinguishes new users from those who have updated the program. Once a flag is stored, its check returns false. */
import { commonLog } from './common/log'
import { cameByUpdate } from './common/own-update'
import { Storage } from './common/storage'
import { programFacts } from './program'

type Flag = 'newUserFlag' | 'isv2flag' | 'isv18flag'

/** Whether the user has yet to agree to what an update brought. */
export const isOldUserByeVersion = () => cameByUpdateWithout('newUserFlag')

export const setNewUserFlag = () => setFlag('newUserFlag')

export const isv2flagFn = () => loggedQuestion('isv2flag')
export const isv18flagFn = () => loggedQuestion('isv18flag')

function loggedQuestion(flag: Flag): boolean {
  commonLog(`upgradeDir:${isUpdated()} and ${flag}:${JSON.stringify(Storage.getItem(flag))}`)
  return cameByUpdateWithout(flag)
}

function cameByUpdateWithout(flag: Flag): boolean {
  if (!Storage.getItem(flag)?.value && isUpdated()) return true
  setFlag(flag)
  return false
}

function setFlag(flag: Flag) {
  Storage.setItem(flag, { value: true })
}

const isUpdated = () => cameByUpdate(programFacts().platform === 'darwin')
