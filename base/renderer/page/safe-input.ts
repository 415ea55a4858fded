import { createClient } from '../../../shared/common/procedure-client';
import type { Ipc } from '../../../shell/common/types';
import { systemClock } from '../../core/common/clock';
import { type LoginProcedures, type LoginServices, loginWorker, type Secret } from '../common/login/login-services';
import { firmProxy } from '../common/login/storage';
import { type PageContext, pageContext } from './page-context';

/** Starts the worker thread in which clear passwords end. It lives as long as the page. */
export function startLoginServices({ ipc, config, env, startWorker }: PageContext): LoginServices {
  const { port } = startWorker(loginWorker, firmProxy(config, env));
  // calls go straight to the worker, over ports that it gets through its own
  const toWorker: Pick<Ipc, 'createPorts' | 'postMessage'> = {
    createPorts: () => ipc.createPorts(),
    postMessage: (_channel, message, ports) => port.postMessage(message, ports),
  };
  return createClient<LoginProcedures>(toWorker as Ipc, loginWorker, systemClock);
}

let services: LoginServices | undefined;

/** Those that this page shares. */
export function loginServices(): LoginServices {
  services ??= startLoginServices(pageContext());
  return services;
}

/** Cipher texts in the order of the keys: the only form in which a typed password goes to the firm. */
export function protectSecrets(keys: readonly Secret[], password: string): Promise<string[]> {
  return loginServices().secrets.query({ keys, password });
}

/** A password that was typed for an operation, such as a transfer to a bank. */
export class SafeInput {
  constructor(private readonly input: { readonly value: string }) {}

  async getValue(): Promise<string> {
    const [cipherText = ''] = await protectSecrets(['password'], this.input.value);
    return cipherText;
  }
}
