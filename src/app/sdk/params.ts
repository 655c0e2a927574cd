// What a call needs follows from its row in the table, so that a missing hub id or a misspelt field doesn't compile.
import type { Tail } from './address.ts';
import type { NotificationModeFlags } from './notification-mode.ts';
import type { HEADERS, REQUESTS, RequestName } from './requests.ts';

type Value = string | number | boolean;

/** Fields with a type of their own. Tokens come from the store as they are: null when nobody is signed in. */
interface Known {
  token: string | null;
  uToken: string | null;
  sToken: string | null;
  idToken: string | null;
  more: Tail | null;
  image: Blob;
}

/** Places that the layer fills from its settings, or works out of the body. */
type Supplied = 'crowBase' | 'ajaxBase' | 'nexaBase' | 'nexaWebBase' | 'functionsDomain' | 'zwaveIntegration' | 'apiKey' | keyof WorkedOut;
interface WorkedOut {
  '+path': { email?: string; phone?: string; proUser?: boolean };
  urlEnd: { state: string; partition?: unknown; options?: unknown };
  action: { type: string };
  mode: { mode: number } | { Simple: true; data: NotificationModeFlags };
}

/** All texts in a part of a row. */
type Texts<Part> = Part extends string ? Part : Part extends readonly (infer Item)[] ? Texts<Item> : Part extends object ? Texts<Part[keyof Part]> : never;
type Places<Text> = Text extends `${string}{${infer Place}}${infer Rest}` ? Place | Places<Rest> : never;
/** An address without the parts in brackets, and these parts. */
type Fixed<Text> = Text extends `${infer Before}[${string}]${infer Rest}` ? `${Before}${Fixed<Rest>}` : Text;
type Bracketed<Text> = Text extends `${string}[${infer Part}]${infer Rest}` ? Part | Bracketed<Rest> : never;

type PartOf<Row, Name extends string> = Row extends Readonly<Record<Name, infer Part>> ? Part : never;
type InAddress<Row> = Places<Fixed<Texts<PartOf<Row, 'template'>>> | Texts<PartOf<Row, 'query'>>>;
type InHeaders<Row> = Places<Texts<(typeof HEADERS)[PartOf<Row, 'headers'> & keyof typeof HEADERS]>>;
/** 'body' and 'body.x' are places, too. */
type InBody<Row> = Places<Texts<PartOf<Row, 'body'>>> | (PartOf<Row, 'body'> & `body${string}`);

type Marked = `${string}?` | `${string}|${string}`;
type Unmarked<Place> = Place extends `${infer Name}?` | `${infer Name}|${string}` ? Name : never;
type Needed<Place> = Exclude<Place, Marked | Supplied>;
type Optional<Row> = Unmarked<InHeaders<Row> | InBody<Row> | Places<Texts<PartOf<Row, 'pages'>>>> | Places<Bracketed<Texts<PartOf<Row, 'template'>>>>;

type BodyField<Place> = Place extends `${'' | '+'}body.${infer Name}` ? Name : never;
type TopField<Place> = Exclude<Place, `${string}body.${string}`> & string;
type TypeOf<Name, Usual> = Name extends keyof Known ? Known[Name] : Usual;
type Fields<Names extends string, Usual> = { [Name in Names]: TypeOf<Name, Usual> };

type Needs<Place, Usual> = Fields<TopField<Place>, Usual> & ([BodyField<Place>] extends [never] ? unknown : { body: Fields<BodyField<Place>, Usual> });
type May<Place> = Partial<Fields<TopField<Place>, Value>> &
  ([BodyField<Place>] extends [never] ? unknown : { body?: Partial<Fields<BodyField<Place>, unknown>> });
type Works<Place> = [Place] extends [never] ? unknown : { body: WorkedOut[Place & keyof WorkedOut] };

type ParamsOf<Row> = Needs<Needed<InAddress<Row> | InHeaders<Row>>, Value> &
  Needs<Needed<InBody<Row>>, unknown> &
  May<Optional<Row>> &
  Works<Extract<InAddress<Row> | InBody<Row>, keyof WorkedOut>> &
  (Row extends { flags: true } ? { body?: { Simple?: boolean } } : unknown);

export type Params<Name extends RequestName> = ParamsOf<(typeof REQUESTS)[Name]>;
