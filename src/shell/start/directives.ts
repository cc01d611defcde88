/** Directives of the page's own, for every screen: `v-dragscroll` and `v-lazy`. */
import type { App, Directive } from 'vue'
import { cssLength } from '@/base/css-lengths'

/** The user scrolls the element by dragging its content with the mouse. */
export const dragscroll: Directive<HTMLElement> = {
  mounted: (element) => element.addEventListener('pointerdown', drag),
}

function drag(down: PointerEvent) {
  const element = down.currentTarget as HTMLElement
  if (down.pointerType !== 'mouse' || down.button !== 0) return
  const { scrollLeft, scrollTop } = element
  const ended = new AbortController()
  const follow = ({ clientX, clientY }: PointerEvent) =>
    element.scrollTo(scrollLeft + cssLength(down.clientX - clientX), scrollTop + cssLength(down.clientY - clientY))
  window.addEventListener('pointermove', follow, { signal: ended.signal })
  window.addEventListener('pointerup', () => ended.abort(), { signal: ended.signal })
}

/** A grey square: it stands there while the picture loads, and stays when there is none. */
const PLACEHOLDER =
  'data:image/svg+xml,' +
  encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"><rect width="100%" height="100%" fill="#292e38"/></svg>')

/** Pictures are fetched when they are this much of the view's height away from it. */
const AHEAD = '30%'

const addresses = new WeakMap<Element, string>()
let observer: IntersectionObserver | undefined

/** `<img v-lazy="address">` fetches the picture shortly before it comes into view; "loaded" tells when it is there. */
export const lazy: Directive<HTMLImageElement, string> = {
  mounted: (image, { value }) => wait(image, value),
  updated: (image, { value, oldValue }) => value !== oldValue && wait(image, value),
  beforeUnmount: (image) => observer?.unobserve(image),
}

function wait(image: HTMLImageElement, address: string) {
  addresses.set(image, address)
  image.src = PLACEHOLDER
  observer ??= new IntersectionObserver(fetchVisible, { rootMargin: `0px 0px ${AHEAD}` })
  observer.observe(image)
}

function fetchVisible(entries: IntersectionObserverEntry[]) {
  for (const { target, isIntersecting } of entries) {
    if (!isIntersecting) continue
    observer!.unobserve(target)
    void show(target as HTMLImageElement, addresses.get(target)!)
  }
}

/** A failed load isn't retried. */
async function show(image: HTMLImageElement, address: string) {
  const picture = new Image()
  picture.src = address
  const isThere = await picture.decode().then(
    () => true,
    () => false,
  )
  if (!isThere || addresses.get(image) !== address) return
  image.src = address
  image.dispatchEvent(new Event('loaded'))
}

export function addDirectives(app: App) {
  app.directive('dragscroll', dragscroll)
  app.directive('lazy', lazy)
}
