// Builds what has changed since the last build: window pages and main process, each only when its files are newer.
import { execFile } from 'node:child_process'
import { existsSync, globSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { build } from 'vite'

const root = fileURLToPath(new URL('..', import.meta.url))
process.chdir(root)

interface Target {
  name: string
  configFile: string
  mode: string
  sources: string[]
  result: string
}

const SHARED = ['src/**/*.{ts,json}', 'config/*', 'package.json', 'static/**/*']

const TARGETS: Target[] = [
  {
    name: 'pages',
    configFile: 'vite.config.ts',
    mode: 'production',
    sources: [...SHARED, 'src/**/*.{vue,css,html,svg}', 'vite.config.ts'],
    result: 'dist/pages/index.html',
  },
  {
    name: 'main process',
    configFile: 'vite.main.config.ts',
    mode: 'production',
    sources: [...SHARED, 'vite.main.config.ts'],
    result: 'dist/main/index.js',
  },
]
const HOST_ENV_FILE = 'dist/web-host-env'
const WEB: Target = {
  ...TARGETS[0]!,
  name: 'web build',
  mode: 'web',
  sources: [...TARGETS[0]!.sources, HOST_ENV_FILE],
  result: 'dist/web/index.html',
}
const GALLERY: Target = {
  ...TARGETS[0]!,
  name: 'gallery',
  configFile: 'src/ui-kit/gallery/main/vite-config.ts',
  result: 'dist/gallery/index.html',
}

const newest = (patterns: string[]) =>
  Math.max(...patterns.flatMap((pattern) => globSync(pattern)).map((file) => statSync(file).mtimeMs))

const isCurrent = ({ sources, result }: Target) => existsSync(result) && statSync(result).mtimeMs >= newest(sources)

/**
 * The Vue plug-in derives a component's style scope from the build's root folder, and caches it for the whole process.
 * The gallery has another root than the pages: in one process, either may get styles that match no element.
 */
async function buildInOwnProcess({ configFile, mode }: Target) {
  const vite = ['node_modules/vite/bin/vite.js', 'build', '--config', configFile, '--mode', mode, '--logLevel', 'warn']
  const { stderr } = await promisify(execFile)(process.execPath, vite)
  process.stderr.write(stderr)
}

// A web build for other servers is out of date too.
if (process.argv.includes('--web')) writeIfChanged(HOST_ENV_FILE, process.env.HOST_ENV ?? '')

const wanted = [
  ...TARGETS,
  ...(process.argv.includes('--web') ? [WEB] : []),
  ...(process.argv.includes('--gallery') ? [GALLERY] : []),
]
const stale = wanted.filter((target) => process.argv.includes('--all') || !isCurrent(target))
await Promise.all(
  stale.map(async (target) => {
    const { name, configFile, mode } = target
    console.log(`Building ${name} ...`)
    await (target === GALLERY ? buildInOwnProcess(target) : build({ configFile, mode, logLevel: 'warn' }))
  }),
)
writeLauncher()
if (!existsSync('dist/logo.ico') || statSync('dist/logo.ico').mtimeMs < newest(['static/logo.svg'])) {
  const { drawIcons } = await import('./icons.ts')
  await drawIcons('dist')
}

/** What login items and notifications start. */
function writeLauncher() {
  const isWindows = process.platform === 'win32'
  const file = isWindows ? 'dist/tolvane.cmd' : 'dist/tolvane'
  const node = process.execPath
  const text = isWindows
    ? `@"${node}" "%~dp0main\\index.js" %*\r\n`
    : `#!/bin/sh\nexec "${node}" "$(dirname "$(readlink -f "$0")")/main/index.js" "$@"\n`
  writeIfChanged(file, text, 0o755)
}

function writeIfChanged(file: string, text: string, mode?: number) {
  mkdirSync('dist', { recursive: true })
  if (!existsSync(file) || readFileSync(file, 'utf8') !== text) writeFileSync(file, text, { mode })
}
