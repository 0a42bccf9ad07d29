import { formatFileSize } from '../../i18n/format'
import { translate } from '../../i18n/translate'

/**
 * Failures of the native side in the user's words. The rules are ordered: the first one that matches gives the text,
 * and its capture groups fill the placeholders, a number of bytes as a file size.
 */
export type ErrorRules = readonly (readonly [pattern: RegExp, french: string])[]

export const firstMatch = (rules: ErrorRules, text: string): string | undefined => {
  for (const [pattern, french] of rules) {
    const match = pattern.exec(text)
    const withSize = (group: string) => group.replace(/^(\d+) bytes$/, (_, size) => formatFileSize(Number(size)))
    if (match) return translate(french, ...match.slice(1).map(withSize))
  }
  return undefined
}

export const diskNotMounted =
  'Le dossier Community choisi est introuvable. Connectez son disque ou, si le simulateur a été déplacé ou désinstallé, choisissez de nouveau vos simulateurs dans les paramètres.'

/** What is wrong on this PC or in its network. These rules come first, since no account or retry mends it. */
const localRules: ErrorRules = [
  [
    /(?:catalog trust state|package download|package cache|cache metadata|journal|install registry|account metadata|save protected data|reviewer snapshot)[^\n]*: (?:No space left|.*quota exceeded)|download the package: Insufficient disk space/,
    'Le disque de votre dossier personnel est plein. Libérez de la place, puis réessayez.',
  ],
  [
    /Read-only file system/,
    'Ce disque est en lecture seule. S’il sert aussi à Windows, arrêtez Windows complètement, sans veille prolongée ni démarrage rapide. Sinon, montez-le en écriture, puis réessayez.',
  ],
  [
    /\(os error 5\)/,
    'Un disque ne répond plus correctement. Sauvegardez vos fichiers, vérifiez son branchement et son état, puis réessayez.',
  ],
  [
    /Unable to save the catalog trust state/,
    'Le Hub ne peut pas enregistrer le catalogue. Vérifiez que vous pouvez écrire dans votre dossier personnel, puis réessayez.',
  ],
  [
    /Creator document exceeds|catalogue (?:dépasse la taille autorisée|exceeds the allowed size)/,
    'Le catalogue est devenu trop volumineux pour cette version du Hub. Mettez le Hub à jour.',
  ],
  [
    /Unable to read the catalog trust state "(.+?)"/,
    'Le Hub ne peut pas lire le fichier « {0} ». S’il est endommagé, supprimez-le, puis actualisez le catalogue.',
  ],
  [
    /Unable to read native install registry "(.+?)"/, // it is root's after a start with sudo
    'Le Hub ne peut pas lire le fichier « {0} ». Modifiez ses autorisations et celles de son dossier, ou renommez-le, puis réessayez.',
  ],
  [
    /untrusted certificate/,
    'Un pare-feu, un antivirus ou un réseau public a remplacé le certificat de Talvena. Autorisez le Hub ou changez de réseau, puis réessayez. Vérifiez aussi la date de cet ordinateur.',
  ],
]

const operationRules: ErrorRules = [
  ...localRules,
  [
    /Unregistered add-on: Update would overwrite/,
    'Cet add-on a été copié dans Community sans le Hub. Dans Add-ons installés, choisissez « Détecter les add-ons », puis « Ajouter au Hub ».',
  ],
  [
    /Update would overwrite unmanaged user file: (.+)\.$/m,
    'Cette version contient un fichier qui porte le même nom que le vôtre : {0}. Déplacez le vôtre hors du dossier de l’add-on ou, si ce dossier vient d’une copie interrompue, déplacez-le en entier hors de Community, puis réessayez.',
  ],
  [
    /(?:Symbolic links are not supported in managed package folders|Reviewer (?:inventory|baseline) refuses links and reparse points|Reviewer inventory contains an unsafe path): (.+)\.$/m,
    'Le dossier de cet add-on contient un lien, ou un fichier dont le nom est interdit sous Windows : {0}. Déplacez-le hors du dossier de l’add-on, puis réessayez.',
  ],
  [
    /reviewer candidate no longer matches its protected local state/,
    'Cette version de test a été supprimée ou modifiée. Choisissez « Abandonner et restaurer l’état précédent ».',
  ],
  [
    /Unable to finalize the test: Managed file .*?: (.+)\.$/m,
    'Un fichier de cet add-on a été supprimé ou modifié : {0}. Remettez-le en place, puis réessayez. Si vous réparez plutôt l’add-on, un nouvel essai dans le simulateur sera nécessaire.',
  ],
  [
    /Managed file (?:changed before reviewer finalization|is missing): (.+)\.$/m,
    'Un fichier de cet add-on a été supprimé ou modifié : {0}. Remettez-le en place ou réparez l’add-on, puis réessayez.',
  ],
  [
    /Unable to write adoption manifest: .*(?:Permission denied|Operation not permitted)/,
    'Le dossier de cet add-on est en lecture seule ou appartient à un autre utilisateur. Modifiez ses autorisations, puis réessayez.',
  ],
  [
    /Community subdirectory must be a real directory/,
    'Le dossier de cet add-on dans Community est un lien vers un autre emplacement. Remplacez le lien par le dossier lui-même, puis réessayez.',
  ],
  [
    /requested installation identity does not match|Bundle (?:install manifest is unavailable|package manifest is missing)/,
    'Le dossier de cet add-on a changé sans le Hub. Réparez l’add-on, puis réessayez. Si la réparation est impossible, déplacez ce dossier hors de Community, puis actualisez la liste.',
  ],
  [/Package folder does not exist/, 'Ce dossier n’est plus dans Community. Relancez « Détecter les add-ons ».'],
  [
    /The conflicting folder (.+?) differs from this package in letter case/,
    'Le dossier « {0} » de Community porte le nom de cet add-on, aux majuscules près. Déplacez-le hors de Community, puis réessayez.',
  ],
  [
    /already running in this Community folder/,
    'Une autre session utilise ce dossier Community en ce moment. Réessayez quand elle aura terminé.',
  ],
  [
    /operation is already (?:running for this package|using this reviewer candidate)/,
    'Une opération est en cours. Attendez sa fin pour lancer une autre installation.',
  ],
  [/its disk is not mounted|selected Community target is (?:no longer|not an) available/, diskNotMounted],
  [
    /\bsimulator_running\b|Close Microsoft Flight Simulator before installation/i,
    'Fermez Microsoft Flight Simulator, puis relancez l’installation.',
  ],
  [
    /Close Microsoft Flight Simulator before (?:preparing|the Hub changes)/,
    'Fermez Microsoft Flight Simulator, puis réessayez.',
  ],
  [
    /Launch and then fully close Microsoft Flight Simulator/,
    'Essayez d’abord l’add-on : lancez Microsoft Flight Simulator, puis fermez-le complètement avant de finaliser le test. Laissez le Hub ouvert pendant votre essai.',
  ],
  [
    /Install this candidate in Community before/,
    'Aucun test de cette version n’est en cours. Installez-la ou, si elle est déjà installée, choisissez « Abandonner et restaurer l’état précédent ».',
  ],
  [
    /exact published (?:predecessor|version required by this update)/,
    'Ce test remplace une version publiée. Installez-la ou réparez-la avec le Hub dans ce simulateur, puis réessayez.',
  ],
  [
    /Creator documentation file (?:is unavailable|has been modified)|inspect Creator documentation: |no Creator documentation/,
    'Ce document a été supprimé ou modifié. Remettez-le en place depuis la corbeille, ou supprimez-le et réparez l’add-on.',
  ],
  [
    /Creator documentation for this add-on version already exists with a different signed identity/,
    'La documentation de cette version a changé depuis son installation. Désinstallez cet add-on de tous vos simulateurs, puis installez-le de nouveau.',
  ],
  [
    /Unable to open file: /,
    'Aucune application n’a pu ouvrir ce document. Installez-en une pour ce type de fichier, puis réessayez.',
  ],
  [
    /hub-account-authorization-expired/i,
    'La connexion à votre compte a expiré. Reconnectez-vous dans les paramètres, puis réessayez.',
  ],
  [
    /Unable to refresh the signed catalog before installing/i,
    'Le Hub ne peut pas vérifier si cette version est toujours disponible. Vérifiez votre connexion Internet, puis réessayez.',
  ],
  [
    /publication has been revoked|Publication is absent from|Addon is not installable in the refreshed catalog|Addon is not installable in the verified catalog/i,
    'Cette version n’est plus disponible à l’installation. Actualisez le catalogue pour voir les versions proposées.',
  ],
  [
    /signed installation changed during preparation|Compact catalog changed/i,
    'Les informations d’installation ont changé. Actualisez le catalogue, puis relancez l’installation.',
  ],
  [
    /hub-clock-out-of-sync|is outside its allowed window/i,
    'L’heure de Windows est trop décalée pour autoriser le téléchargement. Dans les paramètres Windows, ouvrez « Date et heure », activez le réglage automatique et choisissez « Synchroniser maintenant », puis réessayez.',
  ],
  [
    /hub-download-ticket-invalid-date/i,
    'Le Hub n’a pas pu vérifier l’heure renvoyée par le serveur Talvena. Le téléchargement a été arrêté. Réessayez ; si l’erreur revient, contactez l’assistance Talvena.',
  ],
  [
    /hub-download-ticket-expired/i,
    'L’autorisation temporaire de téléchargement a expiré. Relancez l’installation pour en demander une nouvelle.',
  ],
  [
    /hub-download-ticket-ttl-invalid/i,
    'L’autorisation de téléchargement reçue de Talvena a une durée de validité trop longue. Le Hub l’a refusée. Réessayez ; si l’erreur revient, contactez l’assistance Talvena.',
  ],
  [
    /Talvena returned an invalid public download ticket\./i,
    'Le Hub n’a pas pu valider l’autorisation de téléchargement reçue de Talvena. Le téléchargement a été arrêté. Actualisez le catalogue et réessayez ; si l’erreur revient, contactez l’assistance Talvena.',
  ],
  [
    /Talvena download broker returned no ticket\./i,
    'Talvena n’a pas fourni l’autorisation nécessaire pour télécharger cet add-on. Réessayez ; si l’erreur revient, contactez l’assistance Talvena.',
  ],
  [
    /Talvena returned an invalid download (?:policy(?: response)?|identity)\./i,
    'Le Hub ne peut pas valider les conditions de téléchargement reçues de Talvena. Réessayez ; si l’erreur revient, contactez l’assistance Talvena.',
  ],
  [
    /Talvena did not confirm the connected download account\./i,
    'Talvena n’a pas confirmé le compte utilisé pour télécharger. Synchronisez votre compte dans les paramètres, puis réessayez.',
  ],
  [
    /Download (?:ticket|policy) unavailable: (?:network unavailable|request failed)/i,
    'Le Hub n’a pas pu joindre le service Talvena qui autorise le téléchargement. Vérifiez votre connexion Internet, puis réessayez.',
  ],
  [
    /Package download returned an error: 5\d\d|download broker returned HTTP [35]\d\d|document service returned HTTP (?:[35]\d\d|40[13])|returned a web page|account response is invalid JSON/i,
    'Le service est momentanément inaccessible. Vérifiez votre connexion Internet, puis réessayez.',
  ],
  [
    /HTTP 40[13]|\b(?:unauthorized|forbidden)\b|\b(?:invalid|expired) (?:(?:access|refresh) )?token\b/i,
    'L’accès à cette opération a été refusé. Vérifiez votre compte dans les paramètres, puis réessayez.',
  ],
  [
    /Insufficient disk space .*Required at least (\d+ bytes), available (\d+ bytes)/,
    'Il faut {0} libres sur le disque du simulateur, et il en reste {1}. Libérez de la place, puis réessayez.',
  ],
  [/insufficient (?:disk )?space/i, 'L’espace disque est insuffisant. Libérez de la place, puis réessayez.'],
  [
    /package connection was interrupted|ended before its expected size|failed before a response was received|Unable to fetch the Creator document|Unable to read Talvena account response/i,
    'La connexion a été interrompue. Vérifiez votre accès à Internet, puis réessayez.',
  ],
  [
    /Blocking signed conflict detected: .+? \(([^()]+)\)\./,
    'Le dossier « {0} » de Community est incompatible avec cet add-on. Déplacez-le hors de Community, puis réessayez. Dans Add-ons installés, « Détecter les add-ons » permet de l’ouvrir.',
  ],
]

/** The dynamic linker's words about a Hub that was built on a newer system. */
const olderSystemRules: ErrorRules = [
  [
    /: version `.+' not found|undefined symbol/,
    'Cette version demande une distribution Linux plus récente. Installez-la après avoir mis votre système à niveau.',
  ],
]

const generalRules: ErrorRules = [
  ...olderSystemRules,
  [
    /Impossible de protéger ce document avant son ouverture/i,
    'Le Hub ne peut pas préparer ce document. Vérifiez l’accès au dossier de documentation ou contactez l’assistance Talvena.',
  ],
  [
    /sha[- ]?256|checksum|signature|hash mismatch|match its signed size|catalog.*trust|integrity.*(?:failed|mismatch)/i,
    'Le fichier n’a pas pu être vérifié. L’installation est interrompue. Actualisez le catalogue et réessayez.',
  ],
  [
    /no space|disk full|not enough.*(?:space|disk)|espace.*insuffisant|espace.*manqu/i,
    'L’espace disponible est insuffisant. Libérez de la place sur le disque, puis réessayez.',
  ],
  [
    /permission denied|access is denied|accès refusé/i,
    'Le Hub ne peut pas accéder à un fichier. Fermez le simulateur et vérifiez que le dossier est accessible, puis réessayez.',
  ],
  [
    /network|timeout|timed out|failed to fetch|error sending request|HTTP 5\d\d|réseau.*indisponible/i,
    'Le service est momentanément inaccessible. Vérifiez votre connexion Internet, puis réessayez.',
  ],
  [
    /HTTP 429|too many requests|rate.limit/i,
    'Trop de tentatives rapprochées. Patientez un instant avant de réessayer.',
  ],
  [
    /On Debian and Ubuntu: (sudo apt install [^\n]+)/, // written by the Hub's installer
    'Il manque des composants à votre système. Installez-les avec « {0} », puis réessayez.',
  ],
  [/The Hub did not close/, 'Le Hub ne s’est pas fermé à temps. Redémarrez l’ordinateur, puis réessayez.'],
  [
    /Hub installer did not complete|start verified Hub installer|installed Hub version does not match/,
    'Le programme d’installation s’est arrêté. Votre version actuelle reste utilisable. Réessayez ; si le problème persiste, contactez l’assistance Talvena.',
  ],
  [
    /HTTP \d{3}|https?:\/\/|talvena-hub:\/\/|[A-Z]:\\|manifest|\bregistre|diagnostic|\.json\b(?!.?[»”])|\b(?:failed|error|invalid|panic|traceback|payload|token|IPC)\b|is not an object|is not a function/i,
    'L’opération n’a pas pu être terminée. Réessayez ; si le problème persiste, contactez l’assistance Talvena.',
  ],
]

/** When the cause of a failure lies on this PC or in its network, and not at the service. */
export const localCause = (text: string): string | undefined => firstMatch(localRules, text)

/** When a version of the Hub can't run before the user has upgraded the system. */
export const upgradeAdvice = (text: string): string | undefined => firstMatch(olderSystemRules, text)

/** For a failure that has a text of its own; undefined for every other. */
export const friendlyOperationError = (text: string): string | undefined => firstMatch(operationRules, text)

/** For the error strip: what looks technical becomes plain words, everything else stays as it is. */
export const friendlyError = (text: string): string =>
  friendlyOperationError(text) ?? firstMatch(generalRules, text) ?? text
