import { createServer, type IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { Server } from 'socket.io';

interface Login {
  user?: unknown;
  password?: unknown;
  bridges?: unknown;
}

/** The phones that follow the bridges. A login has no answer: one that is refused just brings no events. */
export class Listeners {
  /** It never listens: the clouds' port passes the connections on. */
  readonly #door = createServer();
  readonly #server = new Server(this.#door, { path: '/nexa.example.com:10443/socket.io', transports: ['websocket'], serveClient: false });

  /** `accept` tells which of the wanted bridges belong to the account; `changed` who listens now. */
  constructor(accept: (user: string, password: string, bridges: string[]) => string[], changed: (listeners: { user: string; bridges: string[] }[]) => void) {
    const tell = () => changed([...this.#server.sockets.sockets.values()].flatMap(({ data }) => (data.bridges?.length ? [data] : [])));
    this.#server.on('connection', socket => {
      socket.on('login', ({ user, password, bridges }: Login) => {
        const accepted = accept(String(user), String(password), Array.isArray(bridges) ? bridges.map(String) : []);
        for (const bridge of accepted) void socket.join(bridge);
        socket.data = { user, bridges: accepted };
        tell();
      });
      socket.on('disconnect', tell);
    });
  }

  connect(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    this.#door.emit('upgrade', request, socket, head);
  }

  /** Each event is a text that holds JSON. */
  send(bridge: string, event: object): void {
    this.#server.to(bridge).emit('event', JSON.stringify(event));
  }

  end(): void {
    this.#server.disconnectSockets(true);
  }
}
