/** What the stand-alone page shows when it is opened by itself. */
import { underlineTemplates } from './shared/decoration-types'

/**
 * The text stands between two markers of the same type and colour, position 0 before it and 1
 * behind it. The type must be a key of underlineTemplates, or the call throws. The text goes in as
 * markup, without escaping.
 */
function decorated(type: string, color: string, text: string) {
  const marker = (position: number) =>
    `<qnote-font type="${type}" vcolor="${color}" position="${position}"></qnote-font>`
  return marker(0) + underlineTemplates[type]!({ color }, text) + marker(1)
}

const todos = (...items: string[]) =>
  `<qnote-todo>${items.map((item) => `<todo-item done="false">${item}</todo-item>`).join('')}</qnote-todo>`
const lettered = (...items: string[]) =>
  `<ol style="list-style-type: lower-alpha;">${items.map((item) => `<li>${item}</li>`).join('')}</ol>`

export const SAMPLE_NOTE = [
  '<qnote-title guid="sample">周末出游</qnote-title><qnote-config></qnote-config>',
  '<p style="text-align: center;"><qnote-mark vcolor="yellow"><strong>周六早上八点出发</strong></qnote-mark></p>',
  '<p style="text-align: left;">天气晴，<qnote-mark vcolor="yellow" type="1">山上比城里冷</qnote-mark>，多带一件外套。</p>',
  `<p>${decorated('border', 'red', '第一天：沿湖骑行')}</p>`,
  `<p>${decorated('slash', 'green', '第二天：登山看日出')}</p>`,
  `<p>${decorated('angle', 'yellow', '傍晚返程')}</p>`,
  `<p>${decorated('quote', 'blue', '走得慢，看得多')}</p>`,
  '<p><br></p>',
  `<p>${decorated('border', 'blue', '\uFEFF')}</p>`,
  `<p>${decorated('quote', 'red', '\uFEFF')}</p>`,
  todos('订车票', '订住处'),
  lettered('水和干粮', '雨衣'),
  '<p><br></p>',
  todos('给相机充电'),
  lettered('地图', '手电筒'),
].join('')
