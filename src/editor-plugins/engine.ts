/** The editor engine with the parts of it that we use. All lie in the bundle: the engine fetches nothing. */
import hugerte from 'hugerte'
import 'hugerte/icons/default'
import 'hugerte/models/dom'
import 'hugerte/plugins/autolink'
import 'hugerte/plugins/code'
import 'hugerte/plugins/emoticons'
import 'hugerte/plugins/emoticons/js/emojis'
import 'hugerte/plugins/image'
import 'hugerte/plugins/wordcount'
import 'hugerte/skins/ui/oxide/skin.css'
import 'hugerte/themes/silver'

export { default as engineContentStyle } from 'hugerte/skins/ui/oxide/content.css?inline'
export { hugerte }
