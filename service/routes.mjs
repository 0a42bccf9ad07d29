// Finds the handler of a request. A route names its method, the hosts that serve it, and a path whose ":words" match one
// segment each.

import { hosts } from './settings.mjs'

export function route(method, hostNames, path, handler) {
  const pattern = new RegExp(`^${path.replaceAll('.', '\\.').replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`)
  return { method, hostNames: hostNames.map((name) => hosts[name]), pattern, handler }
}

export function findRoute(routes, { method, host, path }) {
  for (const { method: wanted, hostNames, pattern, handler } of routes) {
    const found = hostNames.includes(host) && pattern.exec(path)
    if (found && (method === wanted || (method === 'HEAD' && wanted === 'GET')))
      return (request) => handler({ ...request, ...found.groups })
  }
}
