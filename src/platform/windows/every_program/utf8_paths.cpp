#include <codecvt>

#include <locale>

// Narrow text is UTF-8 here, also where the C++ library makes a path of it. Its own conversion asks the old C
// library, which knows no UTF-8, while `path::string()` answers UTF-8 always. These five functions take the
// place of those in the library's codecvt_members.o.
namespace std {
namespace {
const codecvt_utf8_utf16<wchar_t>& utf8() {
    static const auto& facet = *new codecvt_utf8_utf16<wchar_t>;
    return facet;
}
}

using Wide = codecvt<wchar_t, char, mbstate_t>;

codecvt_base::result Wide::do_in(state_type& state, const extern_type* from, const extern_type* from_end,
                                 const extern_type*& from_next, intern_type* to, intern_type* to_end,
                                 intern_type*& to_next) const {
    return utf8().in(state, from, from_end, from_next, to, to_end, to_next);
}
codecvt_base::result Wide::do_out(state_type& state, const intern_type* from, const intern_type* from_end,
                                  const intern_type*& from_next, extern_type* to, extern_type* to_end,
                                  extern_type*& to_next) const {
    return utf8().out(state, from, from_end, from_next, to, to_end, to_next);
}
int Wide::do_length(state_type& state, const extern_type* from, const extern_type* end, size_t most) const {
    return utf8().length(state, from, end, most);
}
int Wide::do_encoding() const noexcept { return 0; }
int Wide::do_max_length() const noexcept { return 4; }

}
