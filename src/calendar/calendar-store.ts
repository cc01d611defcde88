/** The store `calendar`: the stamps that tell views to read the cache again, and what the views show. Holds no events. */
import { defineStore } from 'pinia'
import { computed, reactive, toRefs } from 'vue'
import { deepCopy } from '@/base/deep-copy'
import '@/state/pinia'
import { getDoubleDigit } from './common/dates'

const FIRST_YEAR = 1901
const LAST_YEAR = 2099

const initialState = () => ({
  EventsListsLastUpdateTime: 0,
  /** When the handling of a large batch of synchronised events began and ended. */
  HasNewDataStart: 0,
  HasNewDataEnd: 0,
  /** When the sync service last finished logging in or switching sync on. */
  DelLoading: 0,
  eventDialog: {} as object,
  date: new Date(),
  calendarTab: 'month',
  isOpenDialog: false,
  /** Asks the sync settings to scroll to the calendar's switch. */
  scrollToCalendarSwitch: false,
  /** The preset of the form that adds an event, and the date that it was made for. */
  formTag: { data: {}, date: '' } as { data: object; date?: number | '' },
})

type State = ReturnType<typeof initialState>

export const useCalendarStore = defineStore('calendar', () => {
  const state: State = reactive(initialState())

  function SET_DATA<K extends keyof State>({ key, value }: { key: K; value: State[K] }) {
    state[key] = deepCopy(value)
  }
  const setter =
    <K extends keyof State>(key: K) =>
    (value: State[K]) =>
      SET_DATA({ key, value })

  return {
    ...toRefs(state),
    dateObj: computed(() => {
      const month = state.date.getMonth() + 1
      return { monthStr: getDoubleDigit(month), year: state.date.getFullYear(), date: state.date.getDate(), month }
    }),
    SET_DATA,
    setEventsListsLastUpdateTime: setter('EventsListsLastUpdateTime'),
    openSyncButtonComplete: setter('DelLoading'),
    logInComplete: setter('DelLoading'),
    hasNewDataHandleStart: setter('HasNewDataStart'),
    hasNewDataHandleEnd: setter('HasNewDataEnd'),
    setEventDialog: setter('eventDialog'),
    setCalendarTab: setter('calendarTab'),
    setOpenDialog: setter('isOpenDialog'),
    setScrollToCalendarSwitch: setter('scrollToCalendarSwitch'),
    setDate: (date: Date) => SET_DATA({ key: 'date', value: withinCalendar(date) }),
    setFormTag: (data?: object | false) =>
      SET_DATA({ key: 'formTag', value: data ? { date: state.date.getTime(), data } : { data: {} } }),
  }
})

function withinCalendar(date: Date): Date {
  if (date.getFullYear() < FIRST_YEAR) return new Date(FIRST_YEAR, 0, 1)
  return date.getFullYear() > LAST_YEAR ? new Date(LAST_YEAR, 11, 1) : date
}

/** Tells the views to read the cache again. The stamp must differ from the last one, even within a millisecond. */
export function announceChange() {
  const store = useCalendarStore()
  store.setEventsListsLastUpdateTime(Math.max(Date.now(), store.EventsListsLastUpdateTime + 1))
}
