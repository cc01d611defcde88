/** The program's addresses, keys and tokens. They stand in `config/settings.json` and nowhere else. */
import settings from '../../../config/settings.json'

export { settings }
