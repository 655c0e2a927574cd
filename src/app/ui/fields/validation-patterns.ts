/** What forms accept. All match the whole text; lengths that differ between forms are the forms' own. */
export const ValidationPatterns = {
  /** Must have a dot after the "@": a mistyped "anna@gmailcom" is refused here, not by a mail that never arrives. */
  email: /^[^\s@,;<>()"]+@[^\s@.,;<>()"]+(\.[^\s@.,;<>()"]+)+$/,
  /** International, beginning with "+". */
  phone: /^\+[1-9]\d{6,14}$/,
  /** What the text PW_REQUIREMENTS asks for. */
  password: /^(?=.*\p{Lu})(?=.*\p{Ll})(?=.*\d).{7,}$/su,
  /** Six pairs. Some phones can't help with the colons: there they may be missing. */
  mac: /^[\da-f]{2}(:?[\da-f]{2}){5}$/i,
  /** Digits only. */
  userCode: /^\d+$/,
  userCode4: /^\d{4}$/,
  /** Of a keypad's access code. */
  accessCode: /^\d{4,6}$/,
} as const;
