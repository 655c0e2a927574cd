// Answers the vendors' requests by the names that they have in the app's own table.
import { REQUESTS, type RequestName } from '#sdk/requests';
import { refuse, type Call, type Reply } from './service.ts';

/** A call whose address has been understood: `place` holds the values of the places in its template. */
export interface Request extends Call {
  name: RequestName;
  place: Record<string, string>;
}

export type Answer = (request: Request) => Reply | Promise<Reply>;
export type Answers = Partial<Record<RequestName, Answer>>;

interface Row {
  name: RequestName;
  method: string;
  pattern: RegExp;
  places: string[];
  fixed: number;
}

/** Some requests share method and address; the first name that has an answer gives it. */
export function table(vendor: 'Crow' | 'Ajax' | 'Nexa' | 'PowerManage', answers: Answers, version?: string): (call: Call) => Reply | Promise<Reply> {
  const rows = rowsOf(vendor, version);
  return call => {
    const path = call.path;
    const fitting = rows.filter(row => row.method === call.method && row.pattern.test(path));
    const row = fitting.find(({ name }) => answers[name]);
    if (!row) return fitting[0] ? refuse(501, { error: `not built: ${fitting[0].name}` }) : refuse(404, { error: 'Not found' });
    const values = row.pattern.exec(path)!.slice(1);
    const place = Object.fromEntries(row.places.map((name, index) => [name, decodeURIComponent(values[index] ?? '')]));
    return answers[row.name]!({ ...call, name: row.name, place });
  };
}

/** The most exact address first: `/panels/1/areas/` before `/panels/1/{x}/`. */
function rowsOf(vendor: string, version?: string): Row[] {
  const rows = Object.entries(REQUESTS).flatMap(([name, request]): Row[] => {
    if (request.vendor !== vendor) return [];
    const template: string | Record<string, string | null> | null = request.template;
    const all = typeof template === 'string' ? [template] : version ? [template?.[version]] : Object.values(template ?? {});
    return all.flatMap(one => (one ? [{ name: name as RequestName, method: request.method, ...patternOf(one) }] : []));
  });
  return rows.sort((a, b) => b.fixed - a.fixed);
}

function patternOf(template: string): Pick<Row, 'pattern' | 'places' | 'fixed'> {
  const path = template.replace(/^(https:\/\/)?\{(crowBase|ajaxBase|nexaBase|nexaWebBase|url)\}/, '').split('?')[0]!;
  const places: string[] = [];
  let fixed = 0;
  const source = path.replace(/\[([^\]]*)\]|\{([^}]*)\}|([^[{]+)/g, (_, optional?: string, place?: string, text?: string) => {
    if (text !== undefined) {
      fixed += text.length;
      return text.replace(/[.*+?^$()|\\]/g, '\\$&');
    }
    const name = (place ?? /\{([^}]*)\}/.exec(optional!)![1]!).replace(/^\+/, '');
    places.push(name.replace(/^body\./, ''));
    return optional !== undefined || place!.startsWith('+') ? '(.*)' : '([^/]+)';
  });
  return { pattern: new RegExp(`^${source}$`), places, fixed };
}
