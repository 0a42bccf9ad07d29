import './setup.css'
import { useEffect } from 'react'
import { translate } from '../../i18n/translate'
import { readSetupProgress, writeSetupProgress } from '../../rules/install/setup-progress'
import { navigateTo } from '../../state/navigation'
import brandImage from '../../theme/art/128x128.png'

export const SetupView = () => {
  useEffect(() => writeSetupProgress('started', readSetupProgress()?.step ?? 'welcome'), [])
  return (
    <section className="wizard panel">
      <div className="wizard-rail">
        <div className="brand">
          <img src={brandImage} alt="" />
          <strong>Talvena Hub</strong>
        </div>
      </div>
      <div className="wizard-step">
        <h2>{translate('Bienvenue dans Talvena Hub')}</h2>
        <p>{translate('Téléchargez, installez et gérez vos add-ons pour Microsoft Flight Simulator 2020 et 2024.')}</p>
        <button type="button" className="button primary" onClick={() => navigateTo('catalog')}>
          {translate('Parcourir le catalogue')}
        </button>
      </div>
    </section>
  )
}
