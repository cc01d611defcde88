/** Framing a picture in its slot: it covers the slot, is dragged under it, and zoomed with a slider. */
import Cropper from 'cropperjs'
import { LayoutZoomSlider } from './zoom-slider'

type Canvas = Pick<Cropper.CanvasData, 'left' | 'top' | 'width' | 'height'>

/** The crop box is the whole slot and stays so; nothing of the cropper's own look shows. */
const SETTINGS: Cropper.Options<HTMLImageElement> = {
  dragMode: 'move',
  viewMode: 3,
  autoCropArea: 1,
  modal: false,
  background: false,
  center: false,
  guides: false,
  highlight: false,
  responsive: false,
  restore: false,
  zoomOnWheel: false,
  zoomOnTouch: false,
  cropBoxMovable: false,
  cropBoxResizable: false,
  checkOrientation: false,
  checkCrossOrigin: false,
  toggleDragModeOnDblclick: false,
}

export const encodeCanvas = (canvas: Canvas) => encodeURIComponent(JSON.stringify(canvas))

function decodeCanvas(text = ''): Partial<Canvas> {
  try {
    return JSON.parse(decodeURIComponent(text)) ?? {}
  } catch {
    // Missing, or in a form that we don't know: the picture is centred.
    return {}
  }
}

/** The smallest rectangle in the picture's proportions that covers the slot, centred on it. */
export function coverFit(slotWidth: number, slotHeight: number, pictureWidth: number, pictureHeight: number): Canvas {
  const isWider = pictureWidth * slotHeight > pictureHeight * slotWidth
  const width = isWider ? (pictureWidth * slotHeight) / pictureHeight : slotWidth
  const height = isWider ? slotHeight : (slotWidth * pictureHeight) / pictureWidth
  return { left: (slotWidth - width) / 2, top: (slotHeight - height) / 2, width, height }
}

export function createLayoutCropper(slot: HTMLElement, picture: HTMLImageElement): Cropper {
  const { offsetWidth: width, offsetHeight: height } = slot
  const cropper = new Cropper(picture, {
    ...SETTINGS,
    aspectRatio: width / height,
    minContainerWidth: width,
    minContainerHeight: height,
    minCropBoxWidth: width,
    minCropBoxHeight: height,
    ready() {
      slot.querySelector('.cropper-container')?.setAttribute('data-mce-bogus', 'all')
      const stored = decodeCanvas(picture.dataset.cropper)
      // The cropper limits the place by the size that the canvas had before, so the size goes first.
      cropper.setCanvasData({ width: stored.width }).setCanvasData(stored)
      const canvas = cropper.getCanvasData()
      const excess = Math.max(0, 100 * Math.min(1 - width / canvas.width, 1 - height / canvas.height))
      const slider = new LayoutZoomSlider(slot.querySelector('.image-editor-progress')!, {
        size: 4,
        precision: 2,
        getVal: ({ val }) => cropper.scale((val - excess) / 100 + 1),
      })
      slider.setVal(excess)
    },
  })
  return cropper
}
