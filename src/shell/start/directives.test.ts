/*
 * Tests two directives on elements mounted with bare render functions. Dragging is played with
 * pointer events; for lazy pictures the intersection observer and the decoding of images are
 * replaced, so the test decides what is near and what fails.
 */
import { expect, test, vi } from 'vitest'
import { createApp, h, withDirectives } from 'vue'
import { dragscroll, lazy } from './directives'

test('a box scrolls with the mouse while its button is held', () => {
  const host = document.createElement('div')
  createApp(() => withDirectives(h('div'), [[dragscroll]])).mount(host)
  const box = host.firstElementChild!
  box.scrollTop = 100
  box.dispatchEvent(new PointerEvent('pointerdown', { pointerType: 'mouse', clientY: 50 }))
  // Moves and the release are sent to the window, not to the box. Going from 50 up to 20 scrolls
  // by 30, from 100 to 130; the move after the release must add nothing.
  dispatchEvent(new PointerEvent('pointermove', { clientY: 20 }))
  dispatchEvent(new PointerEvent('pointerup'))
  dispatchEvent(new PointerEvent('pointermove', { clientY: 0 }))
  expect(box.scrollTop).toBe(130)
})

test('a picture is fetched when it comes near, and one that fails keeps the placeholder', async () => {
  let comeNear = (_entries: { target: Element; isIntersecting: boolean }[]) => {}
  // A plain function, because an arrow function can't be called with `new`. The object it returns
  // takes the place of the new instance.
  vi.stubGlobal('IntersectionObserver', function (callback: typeof comeNear) {
    comeNear = callback
    return { observe() {}, unobserve() {} }
  })
  vi.spyOn(HTMLImageElement.prototype, 'decode').mockImplementation(async function (this: HTMLImageElement) {
    if (this.src.includes('broken')) throw new Error('no picture')
  })
  const host = document.createElement('div')
  const picture = (name: string) => withDirectives(h('img'), [[lazy, `http://a.example/${name}`]])
  createApp(() => ['broken', 'far', 'near'].map(picture)).mount(host)
  const images = [...host.querySelectorAll('img')]

  // Index 1, the far picture, is reported as not intersecting.
  comeNear(images.map((target, index) => ({ target, isIntersecting: index !== 1 })))

  await new Promise((resolve) => images[2]!.addEventListener('loaded', resolve))
  // A `data:` address is the placeholder: the broken and the far picture keep it, and the near one
  // has its own address.
  expect(images.map(({ src }) => src.startsWith('data:'))).toEqual([true, true, false])
})
