/**
 * Has the connect service look for far devices of the same account once a minute, while the user is there: not long after
 * the device centre was left, the window put away or the screen locked.
 */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isDeskTop } from '@/base/common/build'
import { on } from '@/platform/channels'
import { logFrom } from '../log'
import { PreConnectMode } from './pre-connect-mode'

const PASS_MS = 60_000
const PATIENCE_MS = 600_000

type Timer = ReturnType<typeof setTimeout>
type Absence = 'left' | 'minimised' | 'hidden' | 'locked'

/** The absences that have lasted long enough to count. */
const absences = new Set<Absence>()
const patience = new Map<Absence, Timer>()
let nextPass: Timer | undefined
let isRunning = false

function goAway(absence: Absence) {
  clearTimeout(patience.get(absence))
  patience.set(
    absence,
    setTimeout(() => absences.add(absence), PATIENCE_MS),
  )
}

function comeBack(absence: Absence) {
  clearTimeout(patience.get(absence))
  absences.delete(absence)
}

async function pass() {
  if (!absences.size) await PreConnectMode.getInstance().enterConnectCenter()
  // A task that was started meanwhile has already scheduled a pass.
  clearTimeout(nextPass)
  nextPass = setTimeout(() => void pass(), PASS_MS)
}

function followUser() {
  const log = logFrom('farawayDeviceUpdateEventStrategy')
  on('window/event', (event) => {
    if (event === 'minimize') goAway('minimised')
    else if (event === 'restore') comeBack('minimised')
    else if (event === 'hide') goAway('hidden')
    else if (event === 'show') comeBack('hidden')
    else return
    log(event)
  })
  on(APP_MESSAGE_ENUM.SYSTEM_LOCK_SCREEN_MESSAGE, () => {
    goAway('locked')
    log('lock-screen')
  })
  on('power/screenUnlocked', () => {
    comeBack('locked')
    log('unlock-screen')
  })
}

export const farawayDeviceUpdateEventStrategy = {
  /** The device centre is shown. */
  startTask() {
    comeBack('left')
    clearTimeout(nextPass)
    if (!isRunning && isDeskTop) followUser()
    isRunning = true
    void pass()
  },

  /** The device centre was left. */
  pauseTask() {
    goAway('left')
  },
}
