/** The quick entrance: a program in the taskbar of Windows 10 that shows the date and opens the calendar. */
import { ref } from 'vue'
import { hybridBridge } from '@/base/bridge'
import { QUICK_ENTRANCE } from '@/calendar/common/calendar-bridge'
import { useSystemStore } from '@/state/system-store'

/** Windows 11 tells browsers a platform version of 13 or more. Its taskbar has no room for the program. */
const WINDOWS_11 = 13

interface ClientHints {
  userAgentData?: { getHighEntropyValues(hints: string[]): Promise<{ platformVersion?: string }> }
}

export function useQuickEntrance() {
  const { isWin } = useSystemStore().sys
  /** Whether the settings offer the quick entrance at all. */
  const theShowBubble = ref(isWin)
  const entranceOn = ref(false)

  if (isWin) {
    hybridBridge('calendar/isQuickEntranceOn', undefined, (isOn) => (entranceOn.value = isOn === true))
    void (navigator as ClientHints).userAgentData
      ?.getHighEntropyValues(['platformVersion'])
      .then(({ platformVersion = '' }) => (theShowBubble.value = !(parseInt(platformVersion, 10) >= WINDOWS_11)))
  }

  function setEntrance(openAtLogin: boolean) {
    entranceOn.value = openAtLogin
    const program = { name: QUICK_ENTRANCE, path: `${QUICK_ENTRANCE}.exe` }
    hybridBridge('setLoginOtherSettings', { openAtLogin, ...program, isSyncSwitch: true })
  }

  return { theShowBubble, entranceOn, setEntrance }
}
