const HIDDEN = '***';
const SECRET_PART = /password|passwd|pwd|token|secret|apikey|api_key|authorization/i;
/** Whole words of a name: `remoteAccessPw`, `pin`, `pin_code`, but not `pinned` or `opinion`. */
const SECRET_WORD = /(^|_|(?<=[a-z0-9])(?=[A-Z]))(pw|Pw|PW|pin|Pin|PIN)(?=$|_|[A-Z0-9])/;
const CODE = /(Code|_code)$/;
const PLAIN_CODE = /^(version|error|event|status|country|lang)_?code$/i;
/** They hold the request itself, with its tokens. */
const DROPPED = new Set(['http', 'https', 'headers', 'param', 'params', 'request', 'config']);

const isSecret = (name: string) => SECRET_PART.test(name) || SECRET_WORD.test(name) || (CODE.test(name) && !PLAIN_CODE.test(name));

/**
 * A copy that may be logged, queued, sent to analytics or written to the console: without passwords, codes and tokens,
 * at any depth and also inside JSON that is kept as text.
 */
export function redact(value: unknown): unknown {
  return copy(value, new Set());
}

function copy(value: unknown, above: Set<object>): unknown {
  if (typeof value === 'string') return redactText(value, above);
  if (typeof value === 'function' || typeof value === 'symbol') return undefined;
  if (typeof value === 'bigint') return String(value);
  if (typeof value !== 'object' || value === null) return value;
  if (above.has(value)) return '[circular]';
  const path = new Set(above).add(value);
  if (Array.isArray(value)) return value.map(item => copy(item, path));
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : value.toISOString();
  const members = value instanceof Error ? errorMembers(value) : Object.entries(value);
  return Object.fromEntries(
    members
      .filter(([name, member]) => !DROPPED.has(name) && member !== undefined)
      .map(([name, member]) => [name, isSecret(name) && !isEmpty(member) ? HIDDEN : copy(member, path)]),
  );
}

/** An empty secret tells that there was none, which helps to find a fault. */
const isEmpty = (value: unknown) => value === null || value === '' || typeof value === 'boolean';

function errorMembers(error: Error): [string, unknown][] {
  const { name, message } = error;
  const { code, status, error: reply } = error as { code?: unknown; status?: unknown; error?: unknown };
  return Object.entries({ name, code, message, status, error: reply });
}

function redactText(text: string, above: Set<object>): string {
  const start = text.trimStart()[0];
  if (start === '{' || start === '[') {
    try {
      return JSON.stringify(copy(JSON.parse(text), above));
    } catch {
      // not JSON after all
    }
  }
  return text
    .replace(/\bBearer\s+[^\s"',}]+/gi, `Bearer ${HIDDEN}`)
    .replace(/(\b[a-z][a-z0-9+.-]*:\/\/[^\s"'?]+)\?[^\s"']*/gi, '$1')
    .replace(/("(?:[^"\\]|\\.)*"\s*:\s*)("(?:[^"\\]|\\.)*"|\d+)/g, (whole, name: string, member: string) =>
      isSecret(name.replace(/["\s:\\]/g, '')) && member !== '""' ? `${name}"${HIDDEN}"` : whole,
    );
}
