package com.facebook.react.bridge;

/** Always empty. */
public class ReadableMap {
    public boolean hasKey(String key) {
        return false;
    }

    public String getString(String key) {
        return null;
    }

    public boolean getBoolean(String key) {
        return false;
    }

    public int getInt(String key) {
        return 0;
    }

    public ReadableArray getArray(String key) {
        return null;
    }
}
