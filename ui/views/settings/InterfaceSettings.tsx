import { useId, useState } from 'react'
import { setLanguagePreference, useLanguagePreference } from '../../i18n/language'
import { translate } from '../../i18n/translate'
import { appearanceStore, useAppearance } from '../../theme/appearance-store'
import { Choice } from '../../widgets/Choice'
import { Setting } from './Setting'

export const AppearanceSettings = () => {
  const { preference, mode } = useAppearance()
  const [unsaved, setUnsaved] = useState(false)
  const help = useId()
  const warning = useId()
  const word = translate(mode === 'dark' ? 'sombre' : 'clair')
  return (
    <Setting title={translate('Apparence')}>
      <Choice
        label={translate('Mode d’affichage')}
        value={preference}
        options={[
          ['auto', translate('Automatique (système)')],
          ['light', translate('Clair')],
          ['dark', translate('Sombre')],
        ]}
        onChange={(value) => setUnsaved(!appearanceStore().setPreference(value))}
        describedBy={unsaved ? `${help} ${warning}` : help}
      />
      <p className="note" id={help}>
        {preference === 'auto'
          ? translate`Le thème Talvena suit votre système, actuellement en mode ${word}.`
          : translate`Le thème Talvena reste en mode ${word}, indépendamment du système.`}
      </p>
      {unsaved && (
        <p className="note" role="status" id={warning}>
          {translate('Votre choix est appliqué pour cette session, mais n’a pas pu être enregistré sur ce PC.')}
        </p>
      )}
    </Setting>
  )
}

export const LanguageSettings = () => (
  <Setting title={translate('Langue')}>
    <Choice
      label={translate('Langue de l’interface et des descriptions')}
      value={useLanguagePreference()}
      options={[
        ['fr', 'Français'],
        ['en', 'English'],
        ['auto', translate('Suivre la langue du système')],
      ]}
      onChange={setLanguagePreference}
    />
    <p className="note">
      {translate('En mode automatique : français si le système est en français, anglais pour les autres langues.')}
    </p>
  </Setting>
)
