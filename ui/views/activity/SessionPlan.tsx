import { memo } from 'react'
import { connectAccount } from '../../actions/install/download-plan'
import { isInstallKind } from '../../rules/install/operation-record'
import { type HubState, useHub } from '../../state/hub-state'
import { DownloadPlanPanel } from '../install/DownloadPlanPanel'

const concernsPlan = ({ operations, downloadQueue }: HubState): boolean => {
  const installs = operations.filter(isInstallKind)
  return (
    installs.length === 0 || downloadQueue.pending.length > 0 || installs.some(({ channel }) => channel === 'public')
  )
}

/** The account's download conditions, unless only private test versions were installed: they do not apply to those. */
export const SessionPlan = memo(() => useHub(concernsPlan) && <DownloadPlanPanel compact onConnect={connectAccount} />)
