/** For an image that may be missing, such as an avatar: `@error="getDefaultImg"` shows another one in its place, once. */
import defaultAvatar from '../pictures/files/default-avatar.svg?url'

export function useFallbackImage(errorImg?: () => string | undefined) {
  const replaced = new WeakSet<HTMLImageElement>()

  function getDefaultImg(event: Event) {
    const image = event.target as HTMLImageElement
    if (replaced.has(image)) return
    replaced.add(image)
    image.src = errorImg?.() || defaultAvatar
  }

  return { getDefaultImg }
}
