import { Component, type ComponentProps, createRef } from 'react';

/**
 * A section whose buttons come and go. When the one with the focus goes, the section takes it, so that the keyboard
 * continues from there instead of starting over.
 */
export class FocusKeeper extends Component<ComponentProps<'section'>> {
  readonly #section = createRef<HTMLElement>();

  override getSnapshotBeforeUpdate(): boolean {
    return this.#section.current?.contains(document.activeElement) ?? false;
  }

  override componentDidUpdate(_props: unknown, _state: unknown, held: boolean): void {
    const section = this.#section.current;
    if (held && section && !section.contains(document.activeElement)) section.focus();
  }

  override render() {
    return <section ref={this.#section} tabIndex={-1} {...this.props} />;
  }
}
