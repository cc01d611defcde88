/*
 * Mounts the carousel with three named slides and turns it through the methods it exposes. `show`
 * builds a fresh carousel for each test, and its `turn` makes one move, waits for the update and
 * returns the text of the active slide.
 */
import { createApp, h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { texts } from '@/base/texts'
import SvgIcon from '@/ui-kit/icons/SvgIcon.vue'
import Carousel from './Carousel.vue'
import { CarouselItem } from './carousel-item'

interface Shown {
  setActiveItem(slide: number | string): void
  prev(): void
  next(): void
}

async function show(properties: object) {
  const change = vi.fn()
  const names = ['first', 'second', 'third']
  const slides = () => names.map((name) => h(CarouselItem, { name }, () => name))
  const host = document.body.appendChild(document.createElement('div'))
  // `onChange` comes after the given properties, so the spy can't be replaced by them.
  const app = createApp({ render: () => h(Carousel, { ref: 'carousel', ...properties, onChange: change }, slides) })
  const root = app.component('svg-icon', SvgIcon).use(texts).mount(host)
  await nextTick()
  const carousel = root.$refs.carousel as unknown as Shown
  const turn = async (move: (carousel: Shown) => void) => {
    move(carousel)
    await nextTick()
    // The class part keeps to slides, as other elements can be marked active too.
    return host.querySelector('.is-active[class*=item]')?.textContent
  }
  return { turn, change, host }
}

test('slides are chosen by place or name, and past an end the other one follows', async () => {
  const { turn, change } = await show({ initialIndex: 1, autoplay: false })
  expect(await turn(() => {})).toBe('second')
  expect(await turn((carousel) => carousel.setActiveItem('third'))).toBe('third')
  expect(await turn((carousel) => carousel.next())).toBe('first')
  expect(await turn((carousel) => carousel.prev())).toBe('third')
  // Each call has the new place, then the old one. Starting at place 1 is not reported as a
  // change.
  expect(change.mock.calls).toEqual([
    [2, 1],
    [0, 2],
    [2, 0],
  ])
})

test('without the loop it stops at its ends', async () => {
  const { turn, host } = await show({ loop: false, arrow: 'never', autoplay: false })
  expect(await turn((carousel) => carousel.prev())).toBe('first')
  // A place past the end is cut to the last one: 7 becomes 2, the third slide.
  expect(await turn((carousel) => carousel.setActiveItem(7))).toBe('third')
  expect(host.querySelector('.carousel__arrow')).toBeNull()
})
