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
  return {
    url,
    control: async (command) => void (await control(command)),
    requests: async () => (await control()).requests,
    signIn: async (username = 'student') => {
      const body = new URLSearchParams({ username, password: 'school', service: 'tavlin_mobile_app' });
      const response = await fetch(`${url}/login/token.php`, { method: 'POST', body });
      return response.json();
    },
  };
}
