/** The parts that the cards of attachments and recordings have in common. */
import { div, shownText, tag } from '../shared/block-rules'
import { fileSizeText, formatDateTime } from '../shared/display-texts'
import { translate } from '../shared/markup'

export const cardDescription = (updatetime: number, size: number) =>
  `${formatDateTime(updatetime, 'yyyy-MM-dd hh:mm')} ${fileSizeText(size)}`

/** The error row and the loading row; the style sheet shows the one that the card's state asks for. */
export function stateRows(card: 'plugin-doc' | 'plugin-audio', loadingText: string): string {
  const retryIcon = tag('span', { class: `${card}-null-retry__icon` })
  const retry = tag(
    'div',
    { class: `${card}-null-retry`, role: 'button' },
    retryIcon,
    shownText('span', translate('点击重试')),
  )
  return (
    div(`${card}-null`, div(`${card}-null__icon`), retry) +
    div(`${card}-loading`, div(`${card}-loading__icon`), shownText('div', translate(loadingText)))
  )
}
