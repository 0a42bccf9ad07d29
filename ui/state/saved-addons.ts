import { hosts } from '../lib/settings'
import { accountScope } from '../rules/account/identity'
import { type HubState, noSavedAddons, type SavedAddons } from './hub-state'

/**
 * Undefined without a linked account, and on any host but the staging one, the only one that offers these lists. The list
 * of a previous account is never returned.
 */
export const savedAddonsOf = ({ hubAccount, savedAddons }: HubState): SavedAddons | undefined => {
  const scope = accountScope(hubAccount)
  if (!scope || hubAccount.baseUrl !== `https://${hosts.staging}`) return undefined
  return savedAddons.scope === scope ? savedAddons : noSavedAddons
}
