/**
 * Tells a screen when it is shown and when another one takes its place. Screens stay alive meanwhile. A screen that came
 * later than the page around it hears of no activation: its mounting counts as the first.
 */
import { onActivated, onBeforeUnmount, onDeactivated, onMounted } from 'vue'

export function useShownTime({ onShown, onLeft }: { onShown(): void; onLeft(): void }) {
  let isShown = false
  const turn = (now: boolean, tell: () => void) => () => {
    if (isShown === now) return
    isShown = now
    tell()
  }
  onMounted(turn(true, onShown))
  onActivated(turn(true, onShown))
  onDeactivated(turn(false, onLeft))
  onBeforeUnmount(turn(false, onLeft))
}
