/** Turns an article that the reading app has shared into note markup: header, text, pictures, and a link back. */
import dayjs from 'dayjs'
import { escapeMarkup } from '@/base/common/escape-markup'
import { guid as newGuid } from '@/base/common/random-words'
import { TransformFile, type TransformmingFile } from '@/data/files'
import { isWebAddress } from '@/data/files/web-address'
import { generateFileName } from '../utilities'
import { element } from './markup'
import type { Attachment, FileSource } from './resources'

/** What the share link holds, in its order; "title" and "token" follow. */
const LINK_FACTS = [
  ...(['articleNo', 'audioUrl', 'authorId', 'channel', 'classifyText', 'from'] as const),
  ...(['fromIcon', 'originalUrl', 'pcUrl', 'postTime', 'source'] as const),
]

export interface SharedArticle extends Partial<Record<(typeof LINK_FACTS)[number], string | number>> {
  articleTitle: string
  /** Items of other types are skipped. */
  content: { contentType: 'Content_Text' | 'Content_Image' | (string & {}); contentText?: string; imageUrl?: string }[]
}

export async function convertInfoToNote(article: SharedArticle) {
  const attachArray: (Attachment & { guid: string })[] = []
  const metaSourceMap: Record<string, FileSource> = {}
  const header = `${article.from ?? ''}  ${dayjs(Number(article.postTime)).format('YYYY年MM月DD日')}`
  let content = element('p', {}, element('span', { style: 'font-size: 10px;' }, escapeMarkup(header)))
  let subtitle = ''

  for (const { contentType, contentText, imageUrl } of article.content) {
    if (contentType === 'Content_Text') {
      subtitle ||= contentText ?? ''
      content += element('p', {}, escapeMarkup(contentText ?? ''))
    } else if (contentType === 'Content_Image' && imageUrl && isWebAddress(imageUrl)) {
      const file = { ...(await storePicture(imageUrl)), guid: newGuid() }
      const attributes = { guid: file.guid, filename: generateFileName('IMG', file.guid, file.fileName) }
      metaSourceMap[file.guid] = file
      attachArray.push({ type: 'image', ...attributes })
      content += element('qnote-image', attributes)
    }
  }
  content += element('p') + element('qnote-share', { link: shareLink(article) }, '来自澄木阅读')
  return { title: article.articleTitle, subtitle, content, attachArray, metaSourceMap }
}

/** Also resolves when the picture can't be had: the record's `status` then says so. */
const storePicture = (source: string) =>
  new Promise<TransformmingFile>((onFinish) => new TransformFile({ srcs: [source], onFinish }).start())

/** The reading app expects it encoded twice. */
function shareLink(article: SharedArticle): string {
  const facts = Object.fromEntries(LINK_FACTS.map((name) => [name, article[name]]))
  return base64Url(base64Url(JSON.stringify({ ...facts, title: article.articleTitle, token: '' })))
}

function base64Url(text: string): string {
  const bytes = Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte))
  return btoa(bytes.join('')).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
}
