import { type Disposable, Emitter } from '../../../core/common/lifecycle';

/** Events by name, for what many listen to and whose names are agreed on. */
export class NamedEvents<Events extends object> {
  private readonly emitters: { [Name in keyof Events]?: Emitter<Events[Name]> } = {};

  on<Name extends keyof Events>(name: Name, listener: (value: Events[Name]) => void): Disposable {
    this.emitters[name] ??= new Emitter<Events[Name]>();
    return this.emitters[name].event(listener);
  }

  emit<Name extends keyof Events>(name: Name, value: Events[Name]): void {
    this.emitters[name]?.fire(value);
  }

  /** Whether it is worth working out what to tell. */
  isHeard(name: keyof Events): boolean {
    return Boolean(this.emitters[name]?.size);
  }
}
