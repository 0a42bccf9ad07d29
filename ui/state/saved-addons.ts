import { accountScope } from '../rules/account/identity'
import { type HubState, noSavedAddons, type SavedAddons } from './hub-state'

/** Undefined without a linked account. The list of a previous account is never returned. */
export const savedAddonsOf = ({ hubAccount, savedAddons }: HubState): SavedAddons | undefined => {
  const scope = accountScope(hubAccount)
  if (!scope) return undefined
  return savedAddons.scope === scope ? savedAddons : noSavedAddons
}
