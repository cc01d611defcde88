/** The help on the sync switches of the phone's and tablet's apps. In a step, {more} and {calendar} stand for icons. */
import { settings } from '@/base/common/settings'

/**
 * One paragraph of the help. Its number, where it has one, is part of the text, so inserting or
 * moving a step means renumbering the others by hand.
 */
export interface HelpStep {
  text: string
  /** Follows the text as a link. */
  link?: string
  /** A drawing of the app's page: its title, and the row to turn on or the gesture to make. */
  picture?: { page: string; row: string; kind: 'switch' | 'choice' | 'pull' }
}

/**
 * A part without a heading holds the topic's plain instructions.
 */
export interface HelpTopic {
  title: string
  parts: { heading?: string; steps: HelpStep[] }[]
}

/**
 * `as const` keeps `kind` a literal type. Without it the type would widen to string, and the
 * result would not fit `picture`.
 */
const switchOn = (page: string, row: string) => ({ page, row, kind: 'switch' }) as const
/**
 * Here `row` holds the label of the gesture, not the name of a row in the app.
 */
const pullDown = (page: string) => ({ page, row: '下拉同步', kind: 'pull' }) as const
/**
 * The text begins with "1.", so this must be the first step of its part: `restart('相册')` gives "1.
 * 彻底退出相册后重新打开。", and the step after it starts with "2.".
 */
const restart = (app: string): HelpStep => ({ text: `1. 彻底退出${app}后重新打开。` })

/**
 * The calendar topic takes its title from this constant, so code that looks the topic up by it
 * keeps working when the title changes.
 */
export const CALENDAR_TOPIC = '日历'

export const helpTopics: HelpTopic[] = [
  {
    title: '澄木笔记',
    parts: [
      {
        heading: '笔记&待办数据同步',
        steps: [
          { text: '打开澄木笔记，进入“我的”页面，开启“自动同步澄木笔记”。' },
          { text: '注：关闭“使用数据网络同步”后，笔记仅在WLAN下同步。', picture: switchOn('我的', '自动同步澄木笔记') },
        ],
      },
      {
        heading: '文档数据同步',
        steps: [
          {
            text: '1. 如需将文档同步到其他设备，请开启“自动同步澄木笔记”，并选择“自动同步的文档范围”。',
            picture: { page: '我的', row: '自动同步的文档范围', kind: 'choice' },
          },
          {
            text: '2. 如只需同步部分文档，请将范围设为“指定文档”，在“文档”页长按选中文档，再点击“同步到云端”。',
            picture: { page: '文档', row: '同步到云端', kind: 'choice' },
          },
        ],
      },
      {
        heading: '若电脑的澄木笔记数据未同步到手机/平板电脑？',
        steps: [
          restart('澄木笔记'),
          { text: '2. 在“笔记”页下拉，手动同步。', picture: pullDown('笔记') },
          { text: '3. 检查当前网络是否符合“云同步时网络状态”的设置。' },
          { text: '注：手机“便签”的数据不会同步到汀岚坊，请前往云服务官网查看：', link: settings.cloudServiceUrl },
        ],
      },
    ],
  },
  {
    title: '相册',
    parts: [
      {
        steps: [
          {
            text: '打开相册，点击右上角{more}，进入“设置”，开启“自动同步照片”，再在“需要同步的相册”中选择相册。',
            picture: switchOn('设置', '自动同步照片'),
          },
        ],
      },
      {
        heading: '若手机/平板电脑的相册数据未同步到电脑的汀岚坊？',
        steps: [restart('相册'), { text: '2. 在“相册”页下拉，手动同步。', picture: pullDown('相册') }],
      },
    ],
  },
  {
    title: CALENDAR_TOPIC,
    parts: [
      {
        steps: [
          {
            text: '手机日历为V6.3.2.0及以上、平板电脑日历为V6.3.4.0及以上版本：点击右上角{more}，进入“设置”，开启“自动同步日程”。',
            picture: switchOn('设置', '自动同步日程'),
          },
          {
            text: '其他版本，或没有该开关：点击右上角{calendar}，再点击{more}，进入“同步”，开启“日历”。',
            picture: switchOn('同步', '日历'),
          },
        ],
      },
      {
        heading: '若手机/平板电脑的日程数据未同步到电脑的汀岚坊？',
        steps: [restart('日历'), { text: '2. 在设置中重新开启“自动同步日程”，或在日程列表的“同步”中重新开启“日历”。' }],
      },
    ],
  },
]

/**
 * These are texts for display: the "≥" is part of the string and the "v" is not in all of them, so
 * they can't be compared as version numbers.
 */
export const requiredVersions = [
  { app: '澄木笔记', phone: '≥v1.0.3.03', tablet: '≥v1.0.3.03' },
  { app: '相册', phone: '≥v8.5.3.0', tablet: '≥7.14.1.2' },
  { app: '澄木阅读', phone: '≥v1.0.2.7', tablet: '≥1.0.3.50' },
  { app: '日历', phone: '≥v5.8.1.0', tablet: '≥v5.7.6.0' },
]
