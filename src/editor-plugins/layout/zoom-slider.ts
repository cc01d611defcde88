/** The slider below a picture that is being framed, with the button that ends the framing. */
import { escapeHtml, translate } from '../shared/markup'

export interface SliderOptions {
  /** Its thickness in pixels. */
  size?: number
  /** From 0 to 100. */
  val?: number
  /** How many decimals the value has. */
  precision?: number
  /**
   * When false, the button is drawn as disabled and no pointer listeners are added; setVal still
   * moves it.
   */
  drag?: boolean
  direction?: 'horizontal' | 'vertical'
  /**
   * Called when the pointer has changed the value, not when setVal is called from outside.
   */
  getVal?: (slider: LayoutZoomSlider) => void
}

/**
 * Replaces the content of its host. The finish button is only drawn here; its click must be
 * handled by someone else.
 */
export class LayoutZoomSlider {
  val = 0
  private readonly options: Required<Omit<SliderOptions, 'getVal'>> & SliderOptions
  private readonly bar: HTMLElement
  private readonly fill: HTMLElement

  constructor(host: HTMLElement, options: SliderOptions = {}) {
    this.options = { size: 10, val: 0, precision: 0, drag: true, direction: 'horizontal', ...options }
    const { size, val, drag, direction } = this.options
    // The engine leaves elements marked as bogus "all" out of the content it serializes, so the
    // slider isn't stored with the note.
    host.innerHTML =
      `<div class="bar ${direction}" role="slider" style="--size: ${size}px" data-mce-bogus="all"><div class="fill">` +
      `<div class="btn${drag ? '' : ' disable'}"><span class="loading"></span></div></div></div>` +
      `<div class="finish" role="button" data-mce-bogus="all">${escapeHtml(translate('完成'))}</div>`
    this.bar = host.querySelector('.bar')!
    this.fill = host.querySelector('.fill')!
    this.setVal(val)
    if (drag) this.followPointer()
  }

  setVal(value: number) {
    // Written as a negation so that NaN is refused as well; 0 and 100 are allowed.
    if (!(value >= 0 && value <= 100)) return
    this.val = Number(value.toFixed(this.options.precision))
    this.bar.ariaValueNow = String(this.val)
    // The bar shows the unrounded value: with precision 0, 33.4 gives a val of 33 but a share of
    // 0.334.
    this.fill.style.setProperty('--share', String(value / 100))
  }

  private followPointer() {
    this.bar.addEventListener('pointerdown', (event) => {
      // Without the mouse events that would follow, the engine starts no drag of the block.
      event.preventDefault()
      // The capture keeps the moves coming when the pointer leaves the bar. The browser ends it
      // when the pointer is released, so no handler for that is needed.
      this.bar.setPointerCapture(event.pointerId)
      this.moveTo(event)
    })
    this.bar.addEventListener(
      'pointermove',
      (event) => this.bar.hasPointerCapture(event.pointerId) && this.moveTo(event),
    )
  }

  private moveTo({ clientX, clientY }: PointerEvent) {
    const { size, direction, getVal } = this.options
    const { left, bottom, width, height } = this.bar.getBoundingClientRect()
    const [way, length] = direction === 'vertical' ? [bottom - clientY, height] : [clientX - left, width]
    const before = this.val
    // Half the thickness is left free at both ends. On a bar 210 long and 10 thick, 5 gives 0, 105
    // gives 50 and 205 gives 100; beyond that the value is clamped.
    this.setVal(Math.min(Math.max(((way - size / 2) / (length - size)) * 100, 0), 100))
    if (this.val !== before) getVal?.(this)
  }
}
