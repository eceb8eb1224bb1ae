import type { Command, Visitor } from '../../demo-site/commands';

let count = 0;

/** A site of the platform for one test. Other tests neither see nor disturb it. */
export interface DemoSite {
  readonly url: string;
  /** Changes settings, makes requests fail, ends sessions: see demo-site/README.md. */
  control(command: Command): Promise<void>;
  /** What the site was asked since it began, or since `control({ clearRequests: true })`. */
  requests(): Promise<Visitor[]>;
  /** A fresh token of an account. */
  signIn(username?: string): Promise<{ token: string; privatetoken: string }>;
  /** The same or another person at another device: calls a function of the site. */
  elsewhere(username: string, wsfunction: string, args: Record<string, string>): Promise<unknown>;
}

export function demoSite(): DemoSite {
  const name = `${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}${count++}`;
  const url = `${location.origin}/demo/${name}`;
  const control = async (command?: Command) => {
    const options = command && { method: 'POST', body: JSON.stringify(command) };
    const response = await fetch(`${url}/__control`, options);
    const reply: { requests: Visitor[]; error?: string } = await response.json();
    if (reply.error) throw new Error(`The demo site refuses: ${reply.error}`);
    return reply;
  };
  const signIn: DemoSite['signIn'] = async (username = 'student') => {
    const body = new URLSearchParams({ username, password: 'school', service: 'tavlin_mobile_app' });
    const response = await fetch(`${url}/login/token.php`, { method: 'POST', body });
    return response.json();
  };
  return {
    url,
    signIn,
    control: async (command) => void (await control(command)),
    requests: async () => (await control()).requests,
    elsewhere: async (username, wsfunction, args) => {
      const { token } = await signIn(username);
      const body = new URLSearchParams({ wstoken: token, wsfunction, ...args });
      const address = `${url}/webservice/rest/server.php?tavlinwsrestformat=json`;
      return (await fetch(address, { method: 'POST', body })).json();
    },
  };
}
