export default {
  'Trop de tentatives rapprochées. Attendez un instant avant de réessayer.':
    'Too many attempts in a short time. Wait a moment before retrying.',
  'La connexion a été refusée. Demandez un nouveau code pour relier cet appareil à Talvena.':
    'The connection was refused. Request a new code to link this device to Talvena.',
  'Ce compte n’est pas autorisé à effectuer cette action. Vérifiez le compte utilisé sur Talvena.':
    'This account cannot perform this action. Check the account used on Talvena.',
  'Le service de connexion est momentanément inaccessible. Vérifiez votre connexion Internet.':
    'The connection service is temporarily unreachable. Check your Internet connection.',
  'Le navigateur n’a pas pu être ouvert. Vous pouvez réessayer avec le bouton ci-dessous.':
    'The browser could not be opened. Try again using the button below.',
  'La connexion n’a pas pu être terminée. Réessayez dans un instant.':
    'The connection could not be completed. Try again shortly.',
  'Compte associé': 'Linked account',
  'Compte associé : {0}': 'Linked account: {0}',
  'Identité à actualiser': 'Identity not up to date',
  'Compte associé — identité à actualiser': 'Account linked — refresh identity',
  'Compte Talvena': 'Talvena account',
  'Se connecter': 'Sign in',
  'Associer mon compte Talvena': 'Link my Talvena account',
  'À reconnecter': 'Reconnect',
  'Le compte doit être reconnecté. En attendant, ce PC télécharge sans compte.':
    'The account must be reconnected. Until then, this PC downloads without an account.',
  'Reconnecter mon compte Talvena': 'Reconnect my Talvena account',
  'Identité du compte associé': 'Linked account identity',
  'Adresse e-mail': 'Email address',
  'Non communiquée': 'Not supplied',
  'Cet appareil est associé, mais l’identité du compte n’est pas encore disponible.':
    'This device is linked, but the account identity is not yet available.',
  'Cliquez sur « Synchroniser » pour la récupérer lorsque vous êtes en ligne.':
    'Click Sync to retrieve it when you are online.',
  'L’identité du compte n’a pas pu être récupérée.': 'The account identity could not be retrieved.',
  'Les conditions de téléchargement de votre compte n’ont pas pu être récupérées.':
    'Your account’s download conditions could not be retrieved.',
  'La dernière synchronisation n’a pas abouti.': 'The last sync did not complete.',
  'Synchronisez votre compte pour réessayer.': 'Sync your account to retry.',
  Synchroniser: 'Sync',
  'Synchronisation…': 'Syncing…',
  'Synchronisation en cours…': 'Syncing…',
  'Déconnecter Talvena': 'Disconnect Talvena',
  'Sur ce PC uniquement': 'On this PC only',
  'La déconnexion conserve vos add-ons installés.': 'Disconnecting keeps your installed add-ons.',
  Téléchargements: 'Downloads',
  'Les limites de téléchargement ne sont pas disponibles pour cette connexion.':
    'Download limits are unavailable for this connection.',
  'Dernière synchronisation': 'Last sync',
  'Pas encore effectuée': 'Not synced yet',
  'Votre compte Talvena': 'Your Talvena account',
  'Non connecté': 'Not connected',
  'Connectez-vous sur Talvena dans votre navigateur, puis autorisez cet appareil. Votre mot de passe n’est jamais demandé dans le Hub.':
    'Sign in to Talvena in your browser, then authorise this device. The Hub never asks for your password.',
  'La connexion au compte est disponible dans l’application Talvena Hub installée sur Windows.':
    'Account connection is available in Talvena Hub installed on Windows.',
  'Confirmez ce code sur Talvena': 'Confirm this code on Talvena',
  'Le code affiché dans le navigateur doit être identique.': 'The code in your browser must be identical.',
  'Code expiré': 'Code expired',
  'Expire dans': 'Expires in',
  'Ouvrir Talvena dans le navigateur': 'Open Talvena in your browser',
  'Annuler la connexion': 'Cancel connection',
  'Revenez ici après votre confirmation': 'Return here after confirming',
  'La vérification sera retentée automatiquement.': 'Verification will retry automatically.',
  'En attente de votre autorisation…': 'Waiting for your authorisation…',
  'Préparation de la connexion…': 'Preparing connection…',
  'Se connecter à Talvena': 'Sign in to Talvena',
  'Demander un nouveau code': 'Request a new code',
  'Ce code a expiré. Demandez un nouveau code pour relier cet appareil.':
    'This code has expired. Request a new code to link this device.',
  'La connexion n’a pas été autorisée. Vous pouvez recommencer lorsque vous êtes prêt.':
    'The connection was not authorised. You can start again when ready.',
  'Téléchargements sans compte': 'Downloads without an account',
  'Vérification du canal privé en cours…': 'Checking the private channel…',
  'Le canal privé de validation n’a pas pu être chargé.': 'The private validation channel could not be loaded.',
  'Réessayer le chargement du canal privé': 'Retry loading the private channel',
  'La page Korva n’a pas pu être ouverte. Réessayez lorsque votre navigateur est disponible.':
    'The Korva page could not be opened. Try again when your browser is available.',
  'Validez ce code dans votre navigateur.': 'Confirm this code in your browser.',
  'L’appairage n’a pas pu démarrer.': 'Pairing could not start.',
  'Le code d’appairage a expiré.': 'The pairing code has expired.',
  'La validation du code est momentanément indisponible.': 'Code validation is temporarily unavailable.',
  'Le navigateur n’a pas pu être ouvert.': 'The browser could not be opened.',
  'La connexion n’a pas pu être annulée.': 'The connection could not be cancelled.',
  'La déconnexion n’a pas pu être terminée.': 'Disconnection could not be completed.',
  'Synchronisation indisponible.': 'Sync unavailable.',
  'Retirer de Voir plus tard :': 'Remove from Saved for later:',
  'Voir plus tard :': 'Save for later:',
  'Retirer de Voir plus tard': 'Remove from Saved for later',
} satisfies Record<string, string>
