/** The two rows of the main page that are pointed out once: the weather and the quick entrance. */
import { onUnmounted, ref } from 'vue'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { isWeatherShow, WEATHER_HINT_KEY, WEATHER_HINT_SHOWN } from '@/calendar/view-helpers'
import { useSystemStore } from '@/state/system-store'

/** The calendar's views write "index" to have the quick entrance pointed out. */
const ENTRANCE_HINT_KEY = 'bubbleCalendar'

export function useHighlights() {
  const isShowBubble = ref(useSystemStore().sys.isWin && localStorage.getItem(ENTRANCE_HINT_KEY) === 'index')
  const isShowWeatherBubble = ref(isWeatherShow())
  const markWeatherShown = () => localStorage.setItem(WEATHER_HINT_KEY, WEATHER_HINT_SHOWN)

  if (isShowBubble.value) localStorage.setItem(ENTRANCE_HINT_KEY, 'main')
  // A hint that the views have asked for counts as shown only once the page is left.
  if (localStorage.getItem(WEATHER_HINT_KEY) !== 'isShow') markWeatherShown()
  onUnmounted(markWeatherShown)
  useBusEvent(EVENT_BUS_ENUM.CLOSE_SETUP_DIALOG, () => (isShowBubble.value = isShowWeatherBubble.value = false))

  return { isShowBubble, isShowWeatherBubble }
}
