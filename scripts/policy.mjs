// What the page may load, from where. It stands in the page itself, because phones have no server that could send it.

/** The page as it is served; on iPhones it has an address of its own kind. */
const APP = "'self' capacitor://localhost";
/** The clouds of this machine, whose ports are known only when they run. */
const LOCAL = 'http://localhost:* http://*.localhost:*';
/** The documents' SDK looks for this picture when its connection breaks, to find out whether there is a network at all. */
const PROBE = 'https://www.google.com/images/cleardot.gif';

export function policyOf({ localClouds, firebaseConfig }) {
  // People name the servers of their alarm systems themselves, and pictures come from wherever the vendors keep them.
  const outside = `${APP} ${localClouds ? LOCAL : 'https:'} blob: data:`;
  const directives = {
    'default-src': APP,
    // Analytics is Google's own script; a build without it takes scripts from nobody else.
    'script-src': firebaseConfig.measurementId ? `${APP} https://www.googletagmanager.com` : APP,
    'style-src': `${APP} 'unsafe-inline'`, // Ionic writes its styles into the page
    'connect-src': `${outside} ${localClouds ? 'ws://localhost:*' : 'wss:'}`,
    'img-src': localClouds ? `${outside} ${PROBE}` : outside,
    'media-src': outside,
    'frame-src': "'none'",
    'object-src': "'none'",
    'form-action': "'none'",
    'base-uri': APP,
  };
  return Object.entries(directives)
    .map(directive => directive.join(' '))
    .join('; ');
}
