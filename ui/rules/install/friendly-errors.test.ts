import { afterEach, beforeEach, expect, test } from 'vitest'
import { setLanguagePreference } from '../../i18n/language'
import { friendlyError } from './friendly-errors'

beforeEach(() => setLanguagePreference('fr'))
afterEach(() => setLanguagePreference('auto'))

test.each([
  ['simulator_running: Close Microsoft Flight Simulator before installation.', /^Fermez Microsoft Flight Simulator/],
  ['Download policy unavailable: request failed.', /^Le Hub n’a pas pu joindre le service/],
  ['expired refresh token', /^L’accès à cette opération a été refusé/],
  ['The signature does not match.', /^Le fichier n’a pas pu être vérifié/],
  ['The public package response does not match its signed size.', /^Le fichier n’a pas pu être vérifié/],
  ['HTTP 503', /^Le service est momentanément inaccessible/],
  ['Insufficient disk space for safe staging and rollback.', /^L’espace disque est insuffisant/],
  [
    'Insufficient disk space for safe staging and rollback. Required at least 538968064 bytes, available 156237824 bytes.',
    /^Il faut 514 Mo libres .* il en reste 149 Mo/,
  ],
  [
    'Unable to download the package: Insufficient disk space for safe staging and rollback. Required at least 9 bytes, available 1 bytes.',
    /^Le disque de votre dossier personnel est plein/,
  ],
  ['Public package download failed before a response was received.', /^La connexion a été interrompue/],
  ['Package download returned an error: 503 Service Unavailable.', /^Le service est momentanément inaccessible/],
  ['Blocking signed conflict detected: Rival (v2) (rival). Keep one.', /^Le dossier « rival » de Community est/],
  ['The conflicting folder Rival differs from this package in letter case alone.', /^Le dossier « Rival » de/],
  ['Another operation is already running in this Community folder.', /^Une autre session/],
  ['Unable to recover Community target: its disk is not mounted.', /^Le dossier Community choisi/],
  [
    'Update would overwrite unmanaged user file: notes/v1. my.txt.',
    /le vôtre : notes\/v1\. my\.txt\. Déplacez .* en entier/,
  ],
  ['Unregistered add-on: Update would overwrite unmanaged user file: manifest.json.', /^Cet add-on a été copié/],
  ['Symbolic links are not supported in managed package folders: mine/up.', /^Le dossier .* lien.* : mine\/up\. Dép/],
  ['Reviewer inventory contains an unsafe path: mine/a:b.txt.', /^Le dossier .* : mine\/a:b\.txt\. Déplacez/],
  ['Managed file changed before reviewer finalization: fjord/a.txt.', /modifié : fjord\/a\.txt\. Remettez/],
  [
    'Unable to finalize the test: Managed file is missing: fjord/a.txt.',
    /modifié : fjord\/a\.txt\. .* un nouvel essai/,
  ],
  ['The requested installation identity does not match this package target.', /^Le dossier .* Réparez l’add-on/],
  [
    'Unable to read native install registry "/home/a/Registry/installed.json": Permission denied (os error 13)',
    /« \/home\/a\/Registry\/installed\.json »\. Modifiez/,
  ],
  ['Compact catalog changed; refresh before retrying.', /^Les informations d’installation ont changé/],
  ['Publication is absent from the current compact catalog.', /^Cette version n’est plus disponible/],
  ['Another native operation is already using this reviewer candidate.', /^Une opération est en cours/],
  ['Unable to create install staging: Read-only file system (os error 30)', /^Ce disque est en lecture seule/],
  ['Unable to inspect package: Input/output error (os error 5)', /^Un disque ne répond plus/],
  ['Unable to lock: Link has been severed (os error 67)', /^L’opération n’a pas pu être terminée/],
  ['Community subdirectory must be a real directory, not a link or reparse point.', /^Le dossier de cet add-on/],
  [
    'Unable to refresh the signed catalog before installing: Unable to save the catalog trust state: No space left on device (os error 28)',
    /^Le disque de votre dossier personnel est plein/,
  ],
  ['Unable to write package download: No space left on device (os error 28)', /^Le disque de votre dossier personnel/],
  [
    'Unable to create reviewer snapshot: Unable to copy reviewer baseline file: No space left on device (os error 28)',
    /^Le disque de votre dossier personnel est plein/,
  ],
  // It comes back to the simulator's disk.
  [
    'Unable to copy reviewer baseline file: No space left on device (os error 28)',
    /^L’espace disponible est insuffisant/,
  ],
  ['Unable to write package file: No space left on device (os error 28)', /^L’espace disponible est insuffisant/],
  ['reviewer ticket expiry is outside its allowed window.', /^L’heure de cet ordinateur est trop décalée/],
  ['Creator document service returned a web page.', /^Le service est momentanément inaccessible/],
  ['Creator document service returned HTTP 403.', /^Le service est momentanément inaccessible/],
  [
    'Unable to refresh the signed catalog before installing: Unable to fetch the Creator document: network unavailable (untrusted certificate).',
    /^Un pare-feu, .* a remplacé le certificat/,
  ],
  ['The selected Community target is no longer available or does not match the simulator.', /est introuvable/],
  ['Close Microsoft Flight Simulator before preparing this reviewer candidate.', /^Fermez .* puis réessayez/],
  ['Close Microsoft Flight Simulator before the Hub changes the Community folder.', /^Fermez .* puis réessayez/],
  ['Launch and then fully close Microsoft Flight Simulator after preparing this candidate.', /^Essayez d’abord/],
  ['Install the exact published predecessor with Talvena Hub before testing this update.', /^Ce test remplace/],
  ['Creator documentation file is unavailable or modified.', /^Ce document a été supprimé ou modifié/],
  [
    'Creator documentation for this add-on version already exists with a different signed identity.',
    /^La documentation .* Désinstallez cet add-on de tous vos simulateurs/,
  ],
  ['Unable to open file: Failed to find default application', /^Aucune application n’a pu ouvrir/],
  [
    "The Hub installer did not complete successfully: Talvena Hub can't run on this system: error while loading shared libraries: a.so\nInstall what is missing. On Debian and Ubuntu: sudo apt install a",
    /« sudo apt install a »/,
  ],
  [
    "The Hub installer did not complete successfully: Talvena Hub can't run on this system: /lib/libc.so.6: version `GLIBC_2.38' not found (required by /home/a/talvena-hub)",
    /^Cette version demande une distribution Linux plus récente/,
  ],
  [
    "The Hub installer did not complete successfully: Talvena Hub can't run on this system: undefined symbol: webkit_a",
    /^Cette version demande une distribution Linux plus récente/,
  ],
  ['The Hub installer did not complete successfully: tar: No space left on device', /^L’espace disponible est/],
  ['The Hub installer did not complete successfully: ', /^Le programme d’installation s’est arrêté/],
  ['HTTP 429', /^Trop de tentatives/],
  ["undefined is not an object (evaluating 'a.b')", /^L’opération n’a pas pu être terminée/], // WebKit's TypeError
  ['Unable to open C:\\x', /^L’opération n’a pas pu être terminée/],
  ['Choisissez un simulateur.', /^Choisissez un simulateur\.$/],
  ['Le Hub ne peut pas enregistrer le catalogue.', /^Le Hub ne peut pas enregistrer/],
])('%s', (text, shown) => expect(friendlyError(text)).toMatch(shown))
