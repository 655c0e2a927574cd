// What the cameras of the demo home see: a night picture with a cat, the cause of most alarms.

/** `step`: how far the cat has come, from 0 to 1. */
export function scene({ isOutdoors, caption, step = 0.5 }: { isOutdoors: boolean; caption: string; step?: number }): string {
  // Later shapes cover earlier ones: background, place, cat, dark edge, and the caption on top so
  // that it stays readable. Both places fill their ground with the `ground` gradient defined here.
  // The cat's middle moves from x -40 at step 0 through 320 at 0.5 to 680 at 1, past both sides of
  // the 640 wide picture. Ampersands and less-than signs in the caption are escaped, or they would
  // break the SVG.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 360" width="640" height="360">
<defs>
<linearGradient id="far" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="${isOutdoors ? '#1b211f' : '#59625e'}"/><stop offset="1" stop-color="${isOutdoors ? '#46504b' : '#77817c'}"/></linearGradient>
<linearGradient id="ground" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#4d5652"/><stop offset="1" stop-color="#8e9994"/></linearGradient>
<radialGradient id="edge" r=".75"><stop offset=".5" stop-opacity="0"/><stop offset="1" stop-opacity=".75"/></radialGradient>
</defs>
<rect width="640" height="360" fill="url(#far)"/>
${isOutdoors ? DRIVEWAY : LIVING_ROOM}
${cat(-40 + step * 720, 322, step)}
<rect width="640" height="360" fill="url(#edge)"/>
<text x="16" y="28" font-family="monospace" font-size="15" fill="#e8efeb">${caption.replace(/[&<]/g, character => `&#${character.charCodeAt(0)};`)}</text>
</svg>`;
}

/**
 * The wall above y 244 is left to the background gradient. The rug comes last and is centred on y
 * 322, the height at which the cat walks.
 */
const LIVING_ROOM = `
<path d="M0 250H640V360H0z" fill="url(#ground)"/><path d="M0 244H640V252H0z" fill="#a9b3ae"/>
<rect x="410" y="48" width="150" height="130" fill="#c3ccc7"/><path d="M417 55h65v116h-65zM488 55h65v116h-65z" fill="#161b19"/><circle cx="524" cy="84" r="13" fill="#eef3f0"/>
<rect x="70" y="62" width="96" height="66" fill="#2c3330" stroke="#b4beb9" stroke-width="5"/><path d="M75 123l30-34 18 18 14-12 24 28z" fill="#87918c"/>
<rect x="52" y="188" width="230" height="70" rx="16" fill="#343c38"/><rect x="40" y="214" width="254" height="62" rx="14" fill="#414a46"/><rect x="62" y="206" width="98" height="34" rx="9" fill="#535d58"/><rect x="168" y="206" width="98" height="34" rx="9" fill="#535d58"/>
<path d="M352 262V128" stroke="#2a302d" stroke-width="6"/><path d="M326 132l12-44h28l12 44z" fill="#dfe6e2"/><ellipse cx="352" cy="264" rx="24" ry="5" fill="#2a302d"/>
<ellipse cx="370" cy="322" rx="190" ry="26" fill="#6d7772"/>`;

/**
 * Leaves the sky above y 210 to the background. The drive widens from 110 at the top to 420 at the
 * bottom, which gives it depth.
 */
const DRIVEWAY = `
<circle cx="540" cy="58" r="17" fill="#e3eae6"/>
<path d="M0 210H640V360H0z" fill="#39423e"/><path d="M250 210h110l150 150H90z" fill="url(#ground)"/>
<path d="M40 214l36-120 36 120zM96 214l30-92 30 92zM470 214l40-138 40 138zM546 214l30-100 30 100z" fill="#1a201d"/>
<path d="M196 214v-62l52-34 52 34v62z" fill="#5b6560"/><rect x="232" y="162" width="26" height="24" fill="#c9d2cd"/>`;

/**
 * Drawn around a point between its paws: y 0 is the ground and the body has negative heights, so
 * `y` tells where it stands.
 */
const cat = (x: number, y: number, step: number) => {
  // Sideways reach of the paws, at most 9. Over the whole way the sine runs through about nine and
  // a half strides; at step 0.5 it is about -8.9, so a single picture shows the legs well apart.
  const swing = Math.sin(step * 60) * 9;
  const leg = (at: number, by: number) => `<path d="M${at} -20q${by / 2} 10 ${by} 20" stroke="#101412" stroke-width="6" stroke-linecap="round" fill="none"/>`;
  // The outer legs swing against the inner ones, which makes the gait.
  return `<g transform="translate(${x.toFixed(1)} ${y})"><ellipse cy="2" rx="42" ry="5" opacity=".35"/>${leg(-24, swing)}${leg(-18, -swing)}${leg(20, -swing)}${leg(26, swing)}
<path d="M-30 -30q-22 -6 -20 -34" stroke="#101412" stroke-width="6" stroke-linecap="round" fill="none"/><rect x="-34" y="-38" width="66" height="22" rx="11" fill="#101412"/>
<circle cx="38" cy="-40" r="12" fill="#101412"/><path d="M28 -46l3 -13 8 8zM39 -50l8 -9 2 13z" fill="#101412"/><circle cx="42" cy="-42" r="2" fill="#f4fff9"/></g>`;
};
