import { RefreshCw } from 'lucide-react'
import { createPortal } from 'react-dom'
import { updateStatusLine } from '../../actions/update/hub-release'
import { translate } from '../../i18n/translate'
import { hubVersion } from '../../lib/settings'
import { releaseNotes } from '../../rules/help/release-notes'
import { useHub } from '../../state/hub-state'
import brandImage from '../../theme/art/128x128.png'
import { Button } from '../../widgets/Button'
import { Dialog } from '../../widgets/Dialog'
import { Notice } from '../../widgets/Notice'

export type HelpPage = 'about' | 'news'

const About = () => (
  <div className="dialog-body scrolls about">
    <img src={brandImage} alt="" />
    <div>
      <p className="name">
        Talvena Hub <strong>{hubVersion}</strong>
      </p>
      <p>{translate('Téléchargez, installez et gérez vos add-ons pour Microsoft Flight Simulator 2020 et 2024.')}</p>
      <p className="note">{translate('Une application Talvena pour Windows.')}</p>
    </div>
    <Notice icon={RefreshCw} title={translate('Mises à jour du Hub')} text={useHub(updateStatusLine)} />
  </div>
)

const News = () => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: WebKit scrolls by keyboard only what can take the focus
  <div className="dialog-body scrolls news" tabIndex={0}>
    <p>
      {translate('Version installée : ')}
      <strong>{hubVersion}</strong>
    </p>
    {releaseNotes.map(({ version, changes }) => (
      <section key={version}>
        <h3>{translate`Version ${version}`}</h3>
        {typeof changes === 'string' ? (
          <p>{translate(changes)}</p>
        ) : (
          <ul>
            {changes.map((change) => (
              <li key={change}>{translate(change)}</li>
            ))}
          </ul>
        )}
      </section>
    ))}
  </div>
)

/** Rendered outside the sidebar, whose styles it must not inherit. */
export const HelpDialog = ({ page, onClose }: { page: HelpPage; onClose: () => void }) =>
  createPortal(
    <Dialog
      className="help-dialog"
      title={page === 'about' ? translate('À propos de Talvena Hub') : translate('Nouveautés')}
      closeLabel={translate('Fermer')}
      onClose={onClose}
      footer={
        <Button className="button" onClick={onClose}>
          {translate('Fermer')}
        </Button>
      }
    >
      {page === 'about' ? <About /> : <News />}
    </Dialog>,
    document.body,
  )
