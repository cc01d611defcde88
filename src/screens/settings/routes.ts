/** Finds the way to a settings page in `routeSetting`: for the breadcrumb, and for pages that announce a sub-page. */
import { routeSetting, type SettingsRoute } from './settings-tables'

type Tree = readonly SettingsRoute[]

/** The entry's ancestors from the top down, then the entry itself, so that its own name ends the breadcrumb. */
export function recursionRouter(tree: Tree, entry: Partial<SettingsRoute> | undefined): SettingsRoute[] {
  const path = pathTo(tree, entry?.key)
  return path.map((node, index) => (index === path.length - 1 ? { name: node.name, key: node.key, ...entry } : node))
}

export const findCurrentRouter = (entry: Partial<SettingsRoute> | undefined) => recursionRouter(routeSetting, entry)

/** An empty object when no node has the key. */
export const findCurrentRouterByName = (key: string): Partial<SettingsRoute> => pathTo(routeSetting, key).at(-1) ?? {}

export const getRouterFullPath = (route: Tree) => route.map(({ key }) => key).join('/')

function pathTo(tree: Tree, key: string | undefined): SettingsRoute[] {
  for (const node of tree) {
    if (node.key === key) return [node]
    const below = pathTo(node.children ?? [], key)
    if (below.length) return [node, ...below]
  }
  return []
}
