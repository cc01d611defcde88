/*
 * Mounts the slider and checks the values it reports for clicks, drags and an arrow key, in both
 * directions of writing. With the default props, -180 to 180 over a width of 360, one pixel is one
 * unit.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createApp, nextTick } from 'vue'
import CProgress from './CProgress.vue'

function slider(props: object) {
  const values: number[] = []
  const root = document.createElement('div')
  const onValueChange = (value: number) => values.push(value)
  const app = createApp(CProgress, { min: -180, max: 180, step: 0, width: 360, onValueChange, ...props })
  app.mount(root)
  onTestFinished(() => app.unmount())
  return { values, track: root.querySelector('.slider__track')!, knob: root.querySelector('[role=slider]')! }
}

// At 270 the value is -180 + 270 = 90, mirrored to -90 from right to left. From -1 to 5, 100 / 360
// * 6 - 1 gives 0.67.
test.each([
  [{}, 270, [90]],
  [{ isRtl: true }, 270, [-90]],
  [{}, 179.9, [0]],
  [{}, 400, [180]],
  [{ min: -1, max: 5, step: 2 }, 100, [0.67]],
  [{ customFilters: false }, 270, []],
])('with %j a click at %d gives %j', (props, clientX, expected) => {
  const { values, track } = slider(props)
  track.dispatchEvent(Object.assign(new Event('click'), { clientX }))
  expect(values).toEqual(expected)
})

test.each([false, true])('drag and keys follow the direction of writing (right to left: %s)', async (isRtl) => {
  const { values, knob } = slider({ isRtl })
  knob.dispatchEvent(new PointerEvent('pointerdown', { clientX: 500 }))
  await nextTick()
  // The second move lies beyond the track.
  for (const clientX of [540, 900]) window.dispatchEvent(new PointerEvent('pointermove', { clientX }))
  // The move to 540 gave 40, the one to 900 nothing, and the key adds one more step.
  knob.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight' }))
  expect(values).toEqual(isRtl ? [-40, -41] : [40, 41])
})
