// The toolkit's modules bring their own sources.
