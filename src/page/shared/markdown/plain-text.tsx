/** A text as it was written, where it cannot be drawn as Markdown. */
export const PlainText = ({ text }: { text: string }) => <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>;
