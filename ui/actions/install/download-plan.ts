import { openKorvaPage } from '../../bridge/commands'
import { effectiveDownloadPlan, writeConcurrencyPreference } from '../../rules/install/download-plan'
import { hub } from '../../state/hub-state'
import { openSettings, setDrawerOpen, showFailure } from '../../state/navigation'

/** Applies from the next start of a download. False when the plan has no such setting, or it could not be stored. */
export const setConcurrencyPreference = (value: number): boolean => {
  const isSaved = effectiveDownloadPlan(hub.getState().hubAccount).tier === 'korva' && writeConcurrencyPreference(value)
  if (isSaved) hub.setState({ concurrencyPreference: value })
  return isSaved
}

export const connectAccount = (): void => {
  setDrawerOpen(false)
  openSettings('account')
}

export const discoverKorva = (): void => {
  openKorvaPage().catch(showFailure)
}
