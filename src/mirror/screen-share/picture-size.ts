/** How large the phone's picture is in the page, in and out of full screen. */
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { computed, reactive, ref } from 'vue'

const DOCKED_HEIGHT = 792
/** Header and footer together. */
export const BARS_HEIGHT = 92
/** The page has its new size only a moment after it has entered full screen. */
const SETTLE_MS = 10

export function usePictureSize() {
  /** In phone pixels; 0 until the phone has told them. */
  const screen = reactive({ screen_w: 0, screen_h: 0 })
  const isFull = ref(false)
  const fullHeight = ref<number>()

  const video_h = computed(() => screen.screen_h && (fullHeight.value ?? DOCKED_HEIGHT))
  const propertion = computed(() => video_h.value && screen.screen_h / video_h.value)
  const video_w = computed(() => propertion.value && screen.screen_w / propertion.value)

  const measure = () => (fullHeight.value = isFull.value ? window.innerHeight - BARS_HEIGHT : undefined)
  const settle = useTimeoutFn(measure, SETTLE_MS, { immediate: false })
  useEventListener(window, 'resize', measure)
  useEventListener(document, 'fullscreenchange', () => {
    isFull.value = Boolean(document.fullscreenElement)
    if (isFull.value) settle.start()
    else measure()
  })

  const setScreenSeeting = (screen_w: number, screen_h: number) => void Object.assign(screen, { screen_w, screen_h })
  const leaveFull = () => void (document.fullscreenElement && document.exitFullscreen())
  const setFull = () => (document.fullscreenElement ? leaveFull() : document.documentElement.requestFullscreen())

  return { screen, video_w, video_h, propertion, isFull, setScreenSeeting, setFull, leaveFull }
}
