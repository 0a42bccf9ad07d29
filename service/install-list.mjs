// The account's shared list of add-ons to install: a device takes a lease on an item and reports its status.

import { randomBytes, randomUUID } from 'node:crypto'
import { accountHosts, activeDeviceOf, api } from './accounts.mjs'
import { HttpError, json, membersOf, validate } from './responses.mjs'
import { route } from './routes.mjs'

const leaseLifetime = 120_000
const maxItems = 100 // the Hub refuses a longer list
const schemaVersion = 'hub-install-queue-1'
const active = ['claimed', 'downloading', 'installing']
const final = ['completed', 'blocked', 'cancelled']

export function addToList(account, { publicationId, addonId, addonVersionId, name }) {
  const item = { id: randomUUID(), addonId, addonVersionId, publicationId, title: name, status: 'pending' }
  if (account.list.length >= maxItems) {
    const oldestFinished = account.list.findIndex(({ status }) => final.includes(status))
    if (oldestFinished < 0) throw new Error('The install list is full.')
    account.list.splice(oldestFinished, 1)
  }
  account.list.push(item)
  return item
}

// "retry", "cancel" and "remove" are the site's buttons; "lapse" expires the lease.
export function changeItem(account, id, change) {
  const item = account.list.find((each) => each.id === id)
  if (!item) throw new Error('Unknown item.')
  if (change === 'retry')
    Object.assign(item, { status: 'pending', reasonCode: undefined, owner: undefined, lease: undefined })
  else if (change === 'cancel') Object.assign(item, { status: 'cancelled', reasonCode: 'cancelled_by_user' })
  else if (change === 'remove') account.list = account.list.filter((each) => each !== item)
  else if (change === 'lapse') item.lease.expires = 0
  else throw new Error('An item can "retry", "cancel", "remove" or "lapse".')
  return item
}

export function installListRoutes(account, clock) {
  const device = (request) => activeDeviceOf(account, clock, request)
  const hasOtherPrimary = (own) =>
    Object.values(account.devices).some((other) => other.isPrimary && !other.revoked && other.id !== own.id)

  function itemFor(
    own,
    { id, addonId, addonVersionId, publicationId, title, status, reasonCode, owner, lease },
    withToken,
  ) {
    return {
      id,
      addonId,
      addonVersionId,
      publicationId,
      title,
      status,
      ownedByDevice: owner === own.id,
      reasonCode: reasonCode ?? null,
      ...(lease &&
        active.includes(status) && {
          leaseExpiresAt: new Date(lease.expires).toISOString(),
          ...(withToken && { leaseToken: lease.token }),
        }),
    }
  }

  function show(own) {
    for (const item of account.list)
      if (active.includes(item.status) && item.lease.expires <= clock.now())
        Object.assign(item, { status: 'pending', reasonCode: 'lease_expired' })
    const { id, isPrimary, simulatorIds } = own
    return json({
      data: {
        schemaVersion,
        device: { id, autoInstallEnabled: true, simulatorIds, isPrimary, hasOtherPrimary: hasOtherPrimary(own) },
        items: account.list.map((item) => itemFor(own, item)),
      },
    })
  }

  function setPreferences(request) {
    const own = device(request)
    const { simulatorIds } = membersOf(request, ['simulatorIds'])
    validate(
      simulatorIds.length >= 1 && simulatorIds.every((id) => ['msfs2020', 'msfs2024'].includes(id)),
      'simulatorIds',
    )
    own.simulatorIds = simulatorIds
    own.isPrimary = !hasOtherPrimary(own)
    return show(own)
  }

  function find(id) {
    const item = account.list.find((each) => each.id === id)
    if (!item) throw new HttpError(404, 'QUEUE_ITEM_NOT_FOUND')
    return item
  }

  function claim(request) {
    const own = device(request)
    const item = find(membersOf(request, ['id']).id)
    if (item.status === 'completed') throw new HttpError(409, 'QUEUE_ITEM_COMPLETED')
    if (!final.includes(item.status)) {
      const taken =
        item.owner && item.owner !== own.id && active.includes(item.status) && item.lease.expires > clock.now()
      if (taken) throw new HttpError(409, 'QUEUE_ITEM_CLAIMED')
      const lease = { token: randomBytes(32).toString('base64url'), expires: clock.now() + leaseLifetime }
      Object.assign(item, { status: 'claimed', reasonCode: undefined, owner: own.id, lease })
    }
    return json({ data: { schemaVersion, item: itemFor(own, item, true) } })
  }

  // The holder of the last lease may always report, even late; whoever lost the item may not.
  function report(request) {
    const own = device(request)
    const item = find(request.itemId)
    const { leaseToken, reasonCode, status } = membersOf(request, ['leaseToken', 'reasonCode', 'status'])
    validate([...active, ...final].includes(status), 'status')
    if (item.owner !== own.id || item.lease?.token !== leaseToken) throw new HttpError(409, 'QUEUE_LEASE_LOST')
    if (!final.includes(item.status)) {
      item.lease.expires = clock.now() + leaseLifetime
      Object.assign(item, { status, reasonCode: reasonCode ?? undefined })
    }
    return json({ data: { schemaVersion, item: itemFor(own, item) } })
  }

  return [
    route('GET', accountHosts, `${api}/install-queue`, (request) => show(device(request))),
    route('PUT', accountHosts, `${api}/install-queue/preferences`, setPreferences),
    route('POST', accountHosts, `${api}/install-queue/claim`, claim),
    route('POST', accountHosts, `${api}/install-queue/:itemId/status`, report),
  ]
}
