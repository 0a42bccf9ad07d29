/** French texts that are shown in other words than their key. The keys stay, since native messages and records use them. */
export const frenchWording: ReadonlyMap<string, string> = new Map(
  Object.entries({
    // what was true when the key was written
    'Abandonner le test local de {0} {1} et restaurer l’état précédant ce test ? Les modifications ajoutées dans ce package pendant le test seront perdues.':
      'Abandonner le test local de {0} {1} et restaurer l’état précédant ce test ? Un dossier que vous avez modifié pendant le test sera mis de côté dans _talvena-quarantine.',
    'Le catalogue ne correspond pas au format vérifié attendu. Actualisez le Hub.':
      'Le catalogue ne correspond pas au format vérifié attendu. Mettez le Hub à jour.',
    'Les destinations n’ont pas pu être confirmées. Actualisez la liste, puis réessayez. Si un autre PC reçoit votre liste, consultez le Hub sur cet ordinateur.':
      'Les destinations n’ont pas pu être confirmées. Actualisez la liste, puis réessayez. Si un autre PC reçoit votre liste, consultez le Hub sur l’autre ordinateur.',
    'Ouvrez le Hub sur cet ordinateur pour suivre les installations. Une seule machine traite votre liste.':
      'Ouvrez le Hub sur l’autre ordinateur pour suivre les installations. Une seule machine traite votre liste.',
    '{0} est prévu pour {1}. Votre sélection actuelle : {2}.':
      'L’add-on « {0} » est prévu pour {1}. Votre sélection actuelle : {2}.',

    // plain words
    'Addon adopté : {0} fichier(s) doivent être normalisés par le Hub.':
      'Le Hub ne connaît pas encore les fichiers de cette copie. « Réparer » installe ceux de Talvena et garde vos ajouts.',

    // accents
    'Aucun dossier {0} detecte par le registre ou le dernier scan Community.':
      'Aucun dossier {0} détecté par le registre ou le dernier scan Community.',
    'Aucun dossier {0} gere par le Hub.': 'Aucun dossier {0} géré par le Hub.',
    "Aucun installeur Hub n'est disponible a verifier.": 'Aucun installeur Hub n’est disponible à vérifier.',
    "Aucun installeur Hub verifie n'est pret a lancer.": 'Aucun installeur Hub vérifié n’est prêt à lancer.',
    'Ce lien Talvena Hub ne correspond pas au catalogue charge.':
      'Ce lien Talvena Hub ne correspond pas au catalogue chargé.',
    'Conflit deplace': 'Conflit déplacé',
    'Conflit resolu': 'Conflit résolu',
    "Dependance prevue dans la file d'installation.": 'Dépendance prévue dans la file d’installation.',
    'Dependance Talvena disponible : le Hub peut tenter de l’installer. Son absence ne bloque pas cet add-on.':
      'Dépendance Talvena disponible : le Hub peut tenter de l’installer. Son absence ne bloque pas cet add-on.',
    'Dossier {0} deja gere par le Hub. {1}': 'Dossier {0} déjà géré par le Hub. {1}',
    'Dossier {0} detecte dans Community et deja gere par le Hub. {1}':
      'Dossier {0} détecté dans Community et déjà géré par le Hub. {1}',
    'Dossier {0} detecte dans Community. {1}': 'Dossier {0} détecté dans Community. {1}',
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
    "Le cache de telechargement n'a pas pu etre vide.": 'Le cache de téléchargement n’a pas pu être vidé.',
    "Le cache installeur du Hub n'a pas pu etre vide.": 'Le cache installeur du Hub n’a pas pu être vidé.',
    "Le dossier conflictuel n'a pas pu etre mis en quarantaine.":
      'Le dossier conflictuel n’a pas pu être mis en quarantaine.',
    "Le test local n'a pas pu etre restaure.": 'Le test local n’a pas pu être restauré.',
    "Les preparations incompletes du Hub n'ont pas pu etre supprimees.":
      'Les préparations incomplètes du Hub n’ont pas pu être supprimées.',
    'Nettoyage des preparations incompletes impossible.': 'Nettoyage des préparations incomplètes impossible.',
    'Preparations incompletes supprimees.': 'Préparations incomplètes supprimées.',
    'paquets installes comme un seul lot': 'paquets installés comme un seul lot',
  }),
)
