// The few pages that people see of the outside clouds: provider sign-in and the links in mails.

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** Markup that is safe to put into a page: every value of the template is escaped, except other markup. */
export class Markup {
  /**
   * Goes into a page as it stands, since `textOf` doesn't escape it again.
   */
  readonly text: string;

  /**
   * Nothing is escaped here, so text from outside has to go through `html` or `json` instead of
   * straight into this constructor.
   */
  constructor(text: string) {
    this.text = text;
  }
}

/**
 * False and undefined are allowed so that a template can write `condition && html...` for an
 * optional piece.
 */
type Part = string | Markup | Markup[] | false | undefined;

/**
 * A template tag: the literal pieces are kept and the values between them go through `textOf`.
 * With the value "a<b" between <p> and </p>, the text becomes <p>a&lt;b</p>.
 */
export function html(texts: TemplateStringsArray, ...values: Part[]): Markup {
  // Without a start value, `reduce` begins with the first piece and index 1, so `values[index -
  // 1]` is the value that stands just before `text`.
  return new Markup(texts.reduce((all, text, index) => all + textOf(values[index - 1]) + text));
}

/**
 * The order of the checks matters: `replace` exists only on strings, so markup and lists must be
 * dealt with before it. Quotes are escaped too, which lets a value stand inside a quoted
 * attribute.
 */
function textOf(part: Part): string {
  if (!part) return '';
  if (part instanceof Markup) return part.text;
  return Array.isArray(part) ? part.map(textOf).join('') : part.replace(/[&<>"']/g, character => ENTITIES[character]!);
}

/** A value inside a script. */
export const json = (value: unknown): Markup => new Markup(JSON.stringify(value).replaceAll('<', '\\u003c'));

/**
 * Returns plain text for a response body, not `Markup`. `STYLE` is declared further down, which
 * works because it is read only when a page is made.
 */
export const page = (title: string, content: Markup): string =>
  html`<!doctype html>
    <html lang="en">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width" />
      <title>${title}</title>
      <style>
        ${STYLE}
      </style>
      <main>
        <h1>${title}</h1>
        ${content}
      </main>
    </html>`.text;

/**
 * Wrapped as `Markup` because browsers don't decode entities inside a style element, so escaped
 * characters would break the rules.
 */
const STYLE = new Markup(`
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; --line: light-dark(#d5d9e0, #3c4350); --accent: light-dark(#1d5fd1, #8ab4f8); }
  * { box-sizing: border-box; }
  body { margin: 0; background: light-dark(#f3f5f8, #14171c); }
  main { max-width: 420px; min-height: 100vh; margin: auto; padding: 32px 24px; background: light-dark(#fff, #1d2127); }
  h1 { margin: 0 0 4px; font-size: 24px; font-weight: 600; }
  p { margin: 0 0 20px; color: light-dark(#5a6270, #a9b1bd); }
  form { display: grid; gap: 12px; }
  label { display: grid; gap: 4px; font-size: 14px; }
  label.check { grid-template-columns: auto 1fr; align-items: center; gap: 12px; min-height: 48px; font-size: 16px; }
  .check input { width: 20px; height: 20px; margin: 0; }
  input:not([type=checkbox]), button { min-height: 48px; padding: 0 14px; border: 1px solid var(--line); border-radius: 8px; background: none; color: inherit; font: inherit; }
  button { cursor: pointer; }
  button:hover { border-color: var(--accent); }
  button.main { border: 0; background: var(--accent); color: light-dark(#fff, #14171c); font-weight: 600; }
  button.person { display: grid; grid-template-columns: 40px 1fr; gap: 0 12px; padding: 10px 14px; text-align: start; }
  button.person i { grid-row: span 2; width: 40px; height: 40px; border-radius: 50%; background: var(--accent); color: light-dark(#fff, #14171c); font: 600 18px/40px system-ui, sans-serif; text-align: center; }
  button.person small { color: light-dark(#5a6270, #a9b1bd); }
  button.default { position: absolute; left: -999px; }
  hr { width: 100%; margin: 8px 0; border: 0; border-top: 1px solid var(--line); }
  [role=alert] { color: light-dark(#b3261e, #ffb4ab); }
`);
