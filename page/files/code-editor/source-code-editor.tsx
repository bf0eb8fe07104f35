import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { codeLanguageForPath } from './code-language.ts';
import { codeViewerThemeId, READONLY_CODE_VIEWER_OPTIONS } from './code-presentation.ts';
import { editor, languages } from './monaco.ts';

interface SourceCodeEditorProps {
  /** The text at first. Later changes come from the user alone. */
  initialValue: string;
  onChange: (value: string) => void;
  /** Its extension determines the language. */
  path: string;
  appearance: 'light' | 'dark';
  ariaLabel: string;
  readOnly?: boolean;
}

export default function SourceCodeEditor({
  initialValue,
  onChange,
  path,
  appearance,
  ariaLabel,
  readOnly = false,
}: SourceCodeEditorProps) {
  const container = useRef<HTMLDivElement>(null);
  const view = useRef<editor.IStandaloneCodeEditor>(null);
  const reportChange = useEffectEvent(onChange);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is the user's from then on.
  useLayoutEffect(() => {
    if (!container.current) return;
    const model = editor.createModel(
      initialValue,
      codeLanguageForPath(path, languages.getLanguages()),
    );
    const created = editor.create(container.current, {
      ...READONLY_CODE_VIEWER_OPTIONS,
      readOnly: false,
      domReadOnly: false,
      fontSize: 14,
      // Otherwise the keyboard would not get out of it.
      tabFocusMode: true,
      model,
    });
    view.current = created;
    created.onDidChangeModelContent(() => reportChange(model.getValue()));
    return () => {
      created.dispose();
      model.dispose();
    };
  }, [path]);
  useLayoutEffect(() => editor.setTheme(codeViewerThemeId(appearance)), [appearance]);
  useLayoutEffect(
    () => view.current?.updateOptions({ readOnly, domReadOnly: readOnly, ariaLabel }),
    [readOnly, ariaLabel],
  );

  return <div ref={container} dir="ltr" className="size-full" />;
}
