/**
 * Our plug-ins. Each is a folder under its registered name: `plugin.ts` default-exports the function that sets it up,
 * and `style.css`, where there is one, joins the style sheet of the editing document.
 */
import type { Editor, Plugin } from 'hugerte'
import { hugerte } from './engine'

export type NotePlugin = (editor: Editor, url: string) => Plugin | void

/** The order is behaviour: it is the order in which they get a key, a paste or a node to convert. */
export const NOTE_PLUGINS = [
  // Filters and event proxies.
  ...['qnotebase', 'qnoteshortscut', 'qnotesecurity', 'selectioncontrol', 'wordcountlimit', 'qnotecontextmenu'],
  ...['qnotecolor', 'copypasteproxy', 'qnotefilter', 'preventdelete', 'dropfile', 'popover', 'filemanager'],
  ...['qnoteconfig', 'forbiddentool', 'qnoteunknown', 'needsort', 'pagezoom'],
  // Blocks.
  ...['divider', 'qnoteaudio', 'layout', 'qnotedoc', 'qnoteimage', 'qnotevideo', 'qnotelists', 'qnotetable'],
  ...['symbol', 'qnotefont', 'qnotelocation', 'qnoteshorthand', 'qnotert'],
  // The engine's own, and the title.
  ...['autolink', 'code', 'emoticons', 'image', 'wordcount', 'title'],
]

const plugins = import.meta.glob<NotePlugin>('./*/plugin.ts', { eager: true, import: 'default' })
const styles = import.meta.glob<string>('./*/style.css', { eager: true, import: 'default', query: '?inline' })

for (const [path, plugin] of Object.entries(plugins)) hugerte.PluginManager.add(path.split('/')[1]!, plugin)

export const pluginStyles = Object.values(styles).join('\n')
