/** French texts that are shown in other words than their key. The keys stay, since native messages and records use them. */
export const frenchWording: ReadonlyMap<string, string> = new Map(
  Object.entries({
    "Aucun test local n'etait actif pour ce candidat.": 'Aucun test local n’était actif pour cette version.',
    'Ce compte ne dispose pas du role de test Creator.': 'Ce compte ne dispose pas du rôle de test Creator.',
    'Le candidat exact a ete teste dans Community; les preuves de reparation et desinstallation sont scellees dans Talvena.':
      'Cette version exacte a été testée dans Community ; les preuves de réparation et de désinstallation sont scellées dans Talvena.',
    'Le recu est scelle, mais un test plus recent doit etre termine avant approbation.':
      'Le reçu est scellé, mais un test plus récent doit être terminé avant approbation.',
    'Le recu natif termine a ete scelle dans Talvena.': 'La validation terminée a été scellée dans Talvena.',
    'Le test local a ete abandonne et Community a ete restaure.':
      'Le test local a été abandonné et Community a été restauré.',
    'Le test local a ete abandonne et Community a ete restaure: {0}':
      'Le test local a été abandonné et Community a été restauré : {0}',
    'Reliez ce Hub a votre compte Talvena.': 'Reliez ce Hub à votre compte Talvena.',
    "Un recu termine attend encore son envoi; relancez Finaliser avant de l'abandonner.":
      'Une validation terminée attend encore son envoi ; relancez « Finaliser » avant de l’abandonner.',
  }),
)
