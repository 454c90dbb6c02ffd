/** What the user says while the model works. */
export class InputQueue {
  /** Whether somebody will still read what is added. */
  isOpen = false;
  private steering: string[] = [];
  private followUps: string[] = [];

  constructor(private readonly changed: (steering: readonly string[], followUp: readonly string[]) => void) {}

  add(kind: 'steering' | 'followUps', text: string): 'queued' | 'rejected' {
    if (!this.isOpen) return 'rejected';
    this[kind].push(text);
    this.tell();
    return 'queued';
  }

  get hasSteering(): boolean {
    return this.steering.length > 0;
  }

  /** All that the model must read before its next answer. */
  takeSteering(): string[] {
    const texts = this.steering.splice(0);
    if (texts.length > 0) this.tell();
    return texts;
  }

  /**
   * For when the model is done: what it must read now, or else the next task; nothing ends the run. Closes the queue
   * in the same step, so that no text is accepted which nobody would read.
   */
  takeNext(): string[] {
    const steering = this.takeSteering();
    if (steering.length > 0) return steering;
    const tasks = this.followUps.splice(0, 1);
    if (tasks.length > 0) this.tell();
    else this.isOpen = false;
    return tasks;
  }

  clear(): void {
    if (this.steering.length + this.followUps.length === 0) return;
    this.steering = [];
    this.followUps = [];
    this.tell();
  }

  private tell(): void {
    this.changed([...this.steering], [...this.followUps]);
  }
}
