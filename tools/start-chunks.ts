/**
 * Bundles what the first screen needs into a few chunks. Left alone, the bundler makes a chunk for each combination of
 * lazy features that share a module, some 160 for the start, and every request costs a round trip to the main process.
 */
import type { Plugin, Rolldown } from 'vite'

type Graph = Rolldown.ChunkingContext

interface Pages {
  /** By stage of the start, in order: the modules whose static imports make up the stage. */
  stages: Record<string, string[]>
  /** The other pages. A chunk runs as a whole, so none of them may get a module that it doesn't import. */
  others: string[]
}

export function startChunks({ stages, others }: Pages): Rolldown.CodeSplittingGroup {
  let names: Map<string, string> | undefined

  function nameAll(graph: Graph) {
    const uses = others.map((page) => ({ atOnce: reach(graph, [page]), later: reach(graph, [page], true) }))
    const useOf = (id: string) => uses.map(({ atOnce, later }) => (atOnce.has(id) ? 2 : Number(later.has(id)))).join('')
    const all = new Map<string, string>()
    for (const [stage, roots] of Object.entries(stages)) {
      for (const id of reach(graph, roots)) if (!all.has(id)) all.set(id, `${stage}-${useOf(id)}`)
    }
    return all
  }

  return {
    name: (id, graph) => (names ??= nameAll(graph)).get(id),
    test: (id) => !id.endsWith('.html'),
    includeDependenciesRecursively: false,
  }
}

/** Has the page fetch and compile the modules of its later stages while the first stage runs. */
export function preloadModules(page: string, modules: string[]): Plugin {
  const ids = modules.map(asId)
  return {
    name: 'preload-modules',
    transformIndexHtml(_html, { filename, bundle = {} }) {
      if (asId(filename) !== asId(page)) return
      const chunks = Object.values(bundle).filter((output) => output.type === 'chunk')
      const wanted = chunks.filter(({ facadeModuleId }) => ids.includes(facadeModuleId ?? ''))
      const files = new Set(wanted.map(({ fileName }) => fileName))
      for (const file of files)
        chunks.find(({ fileName }) => fileName === file)?.imports.forEach((next) => files.add(next))
      return [...files].map((file) => ({
        tag: 'link',
        attrs: { rel: 'modulepreload', crossorigin: true, href: `./${file}` },
        injectTo: 'head',
      }))
    },
  }
}

/** The bundler writes paths with forward slashes on every system. */
const asId = (path: string) => path.replaceAll('\\', '/')

function reach(graph: Graph, roots: string[], withDynamic = false): Set<string> {
  const reached = new Set(roots.map(asId))
  for (const id of reached) {
    const module = graph.getModuleInfo(id)
    if (!module && roots.includes(id)) throw new Error(`${id} is no module of the pages`)
    for (const next of module?.importedIds ?? []) reached.add(next)
    if (withDynamic) for (const next of module?.dynamicallyImportedIds ?? []) reached.add(next)
  }
  return reached
}
